import {
  ARTIFACT_TYPES_SCHEMA_VERSION,
  type ArtifactType,
  ArtifactTypesFile,
  DEFAULT_ARTIFACT_TYPES,
} from '../../shared/artifactTypes';
import { changeJson, readJson, userDataFile } from './foundations';
import { withBuiltIns } from './registry';

export async function readArtifactTypes(): Promise<ArtifactTypesFile> {
  const read = await readJson(artifactTypesPath(), ArtifactTypesFile);
  if (read.state === 'invalid') return seed();
  if (read.state === 'ok' && !completed(read.value)) return read.value;
  return changeJson(artifactTypesPath(), ArtifactTypesFile, noTypes, completed);
}

export async function listArtifactTypes(): Promise<ArtifactType[]> {
  return (await readArtifactTypes()).artifactTypes;
}

export async function getArtifactType(id: string): Promise<ArtifactType | null> {
  return (await listArtifactTypes()).find((type) => type.id === id) ?? null;
}

/** Undefined when nothing has to be added. */
function completed(file: ArtifactTypesFile): ArtifactTypesFile | undefined {
  const artifactTypes = withBuiltIns(DEFAULT_ARTIFACT_TYPES, file.artifactTypes);
  return artifactTypes === file.artifactTypes ? undefined : { ...file, artifactTypes };
}

function seed(): ArtifactTypesFile {
  return completed(noTypes())!;
}

function noTypes(): ArtifactTypesFile {
  return { schemaVersion: ARTIFACT_TYPES_SCHEMA_VERSION, artifactTypes: [] };
}

function artifactTypesPath(): string {
  return userDataFile('artifactTypes.json');
}
