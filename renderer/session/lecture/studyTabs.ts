import { createStore, useStore } from '../../data/createStore';
import type { Tab } from '../../ui/Tabs';

export const STUDY_TABS = [
  'summary',
  'key_concepts',
  'flashcards',
  'quiz',
  'open_questions',
  'explore',
] as const;
export type StudyTab = (typeof STUDY_TABS)[number];

/** Shown as a glossary, both on one tab. */
export const GLOSSARY_TYPES = ['topics', 'key_concepts'];
const OWN_TAB = [...GLOSSARY_TYPES, 'flashcards', 'open_questions'];

/** Everything else that a lens asks for. */
export function exploreTypeIds(customTypeIds: string[]): string[] {
  return customTypeIds.filter((id) => !OWN_TAB.includes(id));
}

/** Where a kind of item is shown. */
export function tabForArtifact(artifactTypeId: string): StudyTab {
  if ([...GLOSSARY_TYPES, 'concept_relations'].includes(artifactTypeId)) return 'key_concepts';
  return STUDY_TABS.find((id) => id === artifactTypeId) ?? 'explore';
}

/** The tab that was last open for each lecture, until the window closes. */
const lastTabs = createStore<ReadonlyMap<string, StudyTab>>(new Map());

/** The remembered tab may not be there now; it is shown again as soon as it is. */
export function useStudyTab<T extends Pick<Tab<StudyTab>, 'id'>>(sessionId: string, tabs: T[]) {
  const remembered = useStore(lastTabs).get(sessionId);
  return {
    tab: (tabs.find(({ id }) => id === remembered) ?? tabs[0])?.id ?? 'summary',
    openTab: (tab: StudyTab) => openStudyTab(sessionId, tab),
  };
}

export function openStudyTab(sessionId: string, tab: StudyTab): void {
  lastTabs.set(new Map(lastTabs.get()).set(sessionId, tab));
}
