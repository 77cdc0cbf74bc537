import type { EntityKind } from '../../shared/relations';
import type { Settings } from '../../shared/settings';
import { invoke } from '../data/bridge';
import { useLoaded } from '../data/useLoaded';
import { ErrorLine } from '../ui/messages';
import { SessionView } from './SessionView';

export interface SessionPageProps {
  sessionId: string;
  seekSec?: number;
  settings: Settings;
  onDeleted: () => void;
  onOpenSession: (id: string) => void;
  onOpenPerson: (id: string) => void;
  onOpenEntity: (kind: EntityKind, id: string) => void;
  onOpenSettings: () => void;
  onOpenFolder: (id: string) => void;
}

/** Reads the session of a view; each session gets a page of its own. */
export function SessionPage({ sessionId, ...props }: SessionPageProps) {
  const { value: item, error } = useLoaded(sessionId, () => invoke('sessions:get', { sessionId }));
  if (error) {
    return (
      <div className="page">
        <ErrorLine>{error}</ErrorLine>
      </div>
    );
  }
  if (!item) return <div className="page page-loading">loading session…</div>;
  return <SessionView key={sessionId} item={item} {...props} />;
}
