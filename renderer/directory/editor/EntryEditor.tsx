import type { EntityKind } from '../../../shared/relations';
import type { DirectoryEntry } from '../entries';
import { EntityEditor } from './EntityEditor';
import { PersonEditor } from './PersonEditor';

/** The editor for a record of any kind; without an entry for a new one. */
export function EntryEditor({
  kind,
  entry,
  ...props
}: {
  kind: EntityKind;
  entry?: DirectoryEntry;
  onClose: () => void;
  onSaved: (id: string) => Promise<void>;
}) {
  if (kind === 'person') return <PersonEditor person={entry} {...props} />;
  return <EntityEditor kind={kind} entity={entry} {...props} />;
}
