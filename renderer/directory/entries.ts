import { organisationLogoUrl, personPhotoUrl, projectCoverUrl } from '../../shared/mediaUrl';
import type { EntityKind } from '../../shared/relations';
import { invoke } from '../data/bridge';
import type { DirectoryEntry } from '../parts/Portrait';

export async function listEntries(kind: EntityKind): Promise<DirectoryEntry[]> {
  const entries = await readEntries(kind);
  return entries.sort((a, b) => a.name.localeCompare(b.name));
}

async function readEntries(kind: EntityKind): Promise<DirectoryEntry[]> {
  if (kind === 'person') {
    const { people } = await invoke('people:list', {});
    return people.map((person) => withPicture(person, person.photoFile, personPhotoUrl));
  }
  if (kind === 'organisation') {
    const { organisations } = await invoke('organisations:list', {});
    return organisations.map((one) => withPicture(one, one.logoFile, organisationLogoUrl));
  }
  const { projects } = await invoke('projects:list', {});
  return projects.map((project) => withPicture(project, project.coverFile, projectCoverUrl));
}

/** One record, with the sessions that mention it. */
export async function readProfile(kind: EntityKind, id: string) {
  const { entity, sessions } = await invoke('entity:profile', { kind, id });
  const entry =
    entity.kind === 'person'
      ? withPicture(entity.person, entity.person.photoFile, personPhotoUrl)
      : entity.kind === 'organisation'
        ? withPicture(entity.organisation, entity.organisation.logoFile, organisationLogoUrl)
        : withPicture(entity.project, entity.project.coverFile, projectCoverUrl);
  return { entry, sessions };
}

function withPicture(
  entry: DirectoryEntry,
  file: string | undefined,
  address: (file: string) => string,
): DirectoryEntry {
  return file ? { ...entry, picture: address(file) } : entry;
}
