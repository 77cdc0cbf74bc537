import type { TFunction } from 'i18next';
import type { ChannelOutput } from '../../shared/contracts';
import type { TextKey } from '../../shared/translations';
import { invoke } from './bridge';
import { useStore } from './createStore';
import { createLoadedStore } from './loadedStore';
import { nothing } from './sessionsBus';

export type ArtifactType = ChannelOutput<'artifactTypes:list'>['artifactTypes'][number];

const NONE: ArtifactType[] = [];

const types = createLoadedStore(
  async (): Promise<ArtifactType[]> => (await invoke('artifactTypes:list', {})).artifactTypes,
  nothing,
);

/** What the model can draw from a session; empty until it is known and when it can't be read. */
export function useArtifactTypes(): ArtifactType[] {
  return useStore(types) ?? NONE;
}

/** What every reading has is also named elsewhere. */
const NAME_KEYS: Partial<Record<string, TextKey>> = {
  summary: 'kind.summary',
  tasks: 'pipeline.phase.tasks',
  decisions: 'pipeline.phase.decisions',
  mentions: 'pipeline.phase.mentions',
};

/** The built-in types have translated names. */
export function artifactTypeName(id: string, types: ArtifactType[], t: TFunction): string {
  const own = types.find((type) => type.id === id)?.name;
  return t(NAME_KEYS[id] ?? `session.artifactTypes.${id}.name`, { defaultValue: own ?? id });
}

export function artifactFieldLabel(
  typeId: string,
  { key, label }: ArtifactType['fields'][number],
  t: TFunction,
): string {
  return t(`session.artifactTypes.${typeId}.fields.${key}`, { defaultValue: label });
}
