import type { SessionListItem } from '../../shared/records';
import type { EntityKind } from '../../shared/relations';
import type { Settings } from '../../shared/settings';
import { formatDateTime } from '../shell/format';

export interface SessionViewProps {
  item: SessionListItem;
  seekSec?: number;
  settings: Settings;
  onDeleted: () => void;
  onOpenSession: (id: string) => void;
  onOpenPerson: (id: string) => void;
  onOpenEntity: (kind: EntityKind, id: string) => void;
  onOpenSettings: () => void;
  onOpenFolder: (id: string) => void;
}

/** The page of one session. */
export function SessionView({ item: { session } }: SessionViewProps) {
  return (
    <div className="page">
      <h1>{session.title}</h1>
      <p className="dateline">{formatDateTime(session.startedAt)}</p>
    </div>
  );
}
