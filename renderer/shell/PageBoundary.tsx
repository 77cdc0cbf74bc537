import { Component, type ReactNode } from 'react';
import { messageOf } from '../../shared/messageOf';
import type { View } from '../data/views';
import { FailureLine } from '../parts/FailureLine';

interface State {
  view: View;
  failure: string | null;
}

/**
 * Holds a page that can't be drawn, so that the sidebar still leads away from it. Without this the
 * window would be blank, and again at each start, since it opens where it was left.
 */
export class PageBoundary extends Component<{ view: View; children: ReactNode }, State> {
  override state: State = { view: this.props.view, failure: null };

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { failure: messageOf(error) };
  }

  static getDerivedStateFromProps({ view }: { view: View }, state: State): State | null {
    return view === state.view ? null : { view, failure: null };
  }

  override render(): ReactNode {
    const { failure } = this.state;
    if (failure === null) return this.props.children;
    return (
      <div className="page">
        <FailureLine of={failure} />
      </div>
    );
  }
}
