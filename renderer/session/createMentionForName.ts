import type { MentionKind } from '../../shared/sessionFiles';
import { invoke } from '../data/bridge';

interface Named {
  id: string;
  name: string;
  aliases?: string[];
}

/**
 * Mentions somebody or something in a session by a typed name. A record of the directory that has the
 * name is linked, else one is created. It is looked for anew each time: tried again after a failure,
 * this finds what it created before.
 */
export async function createMentionForName({
  sessionId,
  kind,
  name,
}: {
  sessionId: string;
  kind: MentionKind;
  name: string;
}): Promise<void> {
  await invoke('mentions:create', { sessionId, kind, name, ...(await linkTo(kind, name)) });
}

async function linkTo(kind: MentionKind, name: string) {
  if (kind === 'person') {
    const known = idOf(name, (await invoke('people:list', {})).people);
    return { personId: known ?? (await invoke('people:create', { name })).person.id };
  }
  if (kind === 'organization') {
    const known = idOf(name, (await invoke('organisations:list', {})).organisations);
    const create = () => invoke('organisations:create', { name });
    return { organisationId: known ?? (await create()).organisation.id };
  }
  const known = idOf(name, (await invoke('projects:list', {})).projects);
  return { projectId: known ?? (await invoke('projects:create', { name })).project.id };
}

function idOf(name: string, records: Named[]): string | undefined {
  const wanted = name.toLowerCase();
  return records.find((record) =>
    [record.name, ...(record.aliases ?? [])].some((known) => known.toLowerCase() === wanted),
  )?.id;
}
