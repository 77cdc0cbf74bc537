import { Component, type ComponentType, type ReactNode, useState } from 'react';
import type { GraphCanvasProps } from './useGraphCanvas';

type Canvas = ComponentType<GraphCanvasProps>;

/** The third dimension: loaded when it is first asked for, and given up where the computer can't draw it. */
export function useSpace() {
  const [Canvas3D, setCanvas3D] = useState<Canvas | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const leave3D = (failure: unknown) => {
    console.warn('[graph] no 3D:', failure);
    setCanvas3D(null);
    setHasFailed(true);
  };
  const toggle3D = async () => {
    setHasFailed(false);
    if (Canvas3D) return setCanvas3D(null);
    try {
      if (!hasWebGl()) throw new Error('WebGL is not available');
      const { GraphCanvas3D } = await import('./GraphCanvas3D');
      setCanvas3D(() => GraphCanvas3D);
    } catch (failure) {
      leave3D(failure);
    }
  };
  return { Canvas3D, hasFailed, toggle3D, leave3D };
}

function hasWebGl(): boolean {
  const context = document.createElement('canvas').getContext('webgl2');
  // Browsers allow only a few of them.
  context?.getExtension('WEBGL_lose_context')?.loseContext();
  return context !== null;
}

/** What can't be drawn after all doesn't take the page with it. */
export class SpaceBoundary extends Component<{
  onFailure: (failure: unknown) => void;
  children: ReactNode;
}> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(failure: unknown): void {
    this.props.onFailure(failure);
  }

  override render(): ReactNode {
    return this.state.hasFailed ? null : this.props.children;
  }
}
