import { type ReactNode, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { cardMediaFromFields } from '../../../shared/cardSources';
import { useNavigate } from '../../data/navigation';
import { FailureLine } from '../../parts/FailureLine';
import type { ReviewCard } from '../../study/cards/review';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import { Icon } from '../../ui/Icon';
import { type Tab, Tabs } from '../../ui/Tabs';
import { CarryOverPanel } from '../CarryOverPanel';
import { ArtifactSection } from '../GenericArtifactsPanel';
import type { OverviewProps } from '../page';
import { SummaryBlock } from '../SummaryBlock';
import sessionStyles from '../session.module.css';
import { useCardSourceResolver } from '../useCardSourceResolver';
import { useEtaProgress } from '../useEtaProgress';
import { useGenericArtifacts } from '../useGenericArtifacts';
import { DefinitionGlossary } from './DefinitionGlossary';
import { InlineFlashcardCard } from './InlineFlashcardCard';
import { LearningOverviewCard } from './LearningOverviewCard';
import { LearningProgressCard } from './LearningProgressCard';
import styles from './overview.module.css';
import { buildRelationChips } from './relationChips';
import {
  exploreTypeIds,
  GLOSSARY_TYPES,
  type StudyTab,
  tabForArtifact,
  useStudyTab,
} from './studyTabs';
import { TestYourselfCard } from './TestYourselfCard';
import { useConceptRelations } from './useConceptRelations';

/** A lecture as one learns it: what it says, its terms, its cards and quizzes, each on a tab. */
export function StudyOverviewBody({
  session: { id: sessionId },
  genLang,
  art,
  actions,
  derived: { canEdit },
  activeArtifactTypeIds,
  playerApiRef,
  tools,
  children,
}: OverviewProps) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const { currentExtractionId, extractions, unreadable } = art;
  const isTranslated = art.viewLang !== 'original';
  const summary = isTranslated ? art.tSummary : art.summary;
  const eta = useEtaProgress(sessionId, {
    summary: art.summarizing,
    tasks: false,
    decisions: false,
  });
  const lensId = extractions.find(({ id }) => id === currentExtractionId)?.lensId ?? 'student';
  const generic = useGenericArtifacts({ sessionId, currentExtractionId, extractions, genLang });
  const { items, customTypeIds } = generic;
  const relations = useConceptRelations(sessionId, currentExtractionId);
  const chipsByNorm = useMemo(
    () => buildRelationChips(items.topics ?? [], items.key_concepts ?? [], relations ?? []),
    [items, relations],
  );
  const resolveSource = useCardSourceResolver(sessionId, art.transcript?.utterances);
  const cards = useMemo(
    () =>
      (items.flashcards ?? [])
        .filter(({ dismissed }) => !dismissed)
        .map(
          ({ id, fields, sources }): ReviewCard => ({
            id,
            front: fields.front ?? '',
            back: fields.back ?? '',
            note: fields.note,
            sessionId,
            itemKey: `${currentExtractionId}/flashcards/${id}`,
            ...cardMediaFromFields(fields),
            ...resolveSource(sources),
          }),
        ),
    [items, sessionId, currentExtractionId, resolveSource],
  );

  const countOf = (typeId: string) => items[typeId]?.length ?? 0;
  const glossary = GLOSSARY_TYPES.filter((id) => customTypeIds.includes(id));
  const explore = exploreTypeIds(customTypeIds);
  const offered: (Tab<StudyTab> | false)[] = [
    // Nothing is said in an imported deck that could be summarised.
    (summary !== null || art.transcript?.utterances.length !== 0) && {
      id: 'summary',
      label: t('study.materials.summary'),
    },
    GLOSSARY_TYPES.some(countOf) && {
      id: 'key_concepts',
      label: t('study.overview.concepts'),
      count: countOf('key_concepts'),
    },
    cards.length > 0 && {
      id: 'flashcards',
      label: t('study.overview.flashcards'),
      count: cards.length,
    },
    !isTranslated && { id: 'quiz', label: t('study.tabs.quiz') },
    countOf('open_questions') > 0 && {
      id: 'open_questions',
      label: t('study.overview.openQuestions'),
      count: countOf('open_questions'),
    },
    explore.length > 0 && { id: 'explore', label: t('study.explore.title') },
  ];
  const tabs = offered.filter((tab) => tab !== false);
  const { tab, openTab } = useStudyTab(sessionId, tabs);
  const pane = { sessionId, generic, resolveSource };
  const canLink =
    !isTranslated &&
    // Links whose terms the lecture lacks show nowhere: others may be asked for.
    relations !== undefined &&
    chipsByNorm.size === 0 &&
    countOf('key_concepts') > 0 &&
    (activeArtifactTypeIds?.includes('concept_relations') ?? true);
  const isLinking = generic.generating === 'concept_relations';

  const panes: Record<StudyTab, () => ReactNode> = {
    summary: () => (
      <div className={styles.afterIdea}>
        <LearningOverviewCard
          summary={summary}
          countOf={countOf}
          onJump={(typeId) => openTab(tabForArtifact(typeId))}
        />
        <SummaryBlock
          summary={summary}
          streaming={art.summaryStreaming}
          isBusy={art.summarizing}
          error={unreadable.summary ?? art.summaryError}
          eta={eta.summary}
          saving={art.summarySaving}
          onSummarize={
            summary || isTranslated || unreadable.summary
              ? null
              : () => void actions.summarize(genLang)
          }
          onChange={canEdit ? art.editSummary : null}
          onCorrectWord={canEdit ? art.correctWordAt : null}
        />
        {art.carryOver.length > 0 && (
          <CarryOverPanel items={art.carryOver} onOpenSession={openSession} />
        )}
      </div>
    ),
    key_concepts: () => (
      <>
        {glossary.map((typeId) => (
          <ArtifactSection key={typeId} typeId={typeId} {...pane} hideTitle={glossary.length === 1}>
            {(type, items) => (
              <DefinitionGlossary {...{ type, items, sessionId, resolveSource, chipsByNorm }} />
            )}
          </ArtifactSection>
        ))}
        {canLink && (
          <div className={styles.link}>
            <Button
              variant="neutral"
              size="sm"
              disabled={generic.generating !== null}
              onClick={() => void generic.regenerate('concept_relations')}
            >
              <Icon name="link" />
              {t(isLinking ? 'session.readings.generating' : 'study.relations.generate')}
            </Button>
            {generic.failures.concept_relations && (
              <FailureLine of={generic.failures.concept_relations} />
            )}
          </div>
        )}
      </>
    ),
    flashcards: () => (
      <>
        <InlineFlashcardCard cards={cards} />
        <ArtifactSection typeId="flashcards" {...pane} hideTitle />
      </>
    ),
    quiz: () => (
      <div className={styles.quiz}>
        <TestYourselfCard
          {...{ sessionId, lensId, genLang, cards, playerApiRef }}
          extractionId={currentExtractionId}
        />
        <LearningProgressCard sessionId={sessionId} />
      </div>
    ),
    open_questions: () => <ArtifactSection typeId="open_questions" {...pane} hideTitle />,
    explore: () =>
      explore.map((typeId) => <ArtifactSection key={typeId} typeId={typeId} {...pane} />),
  };

  return (
    <>
      <div className={sessionStyles.main}>
        {art.translateError && <FailureLine of={art.translateError} />}
        <Tabs label={t('study.materials.title')} tabs={tabs} active={tab} onChange={openTab}>
          {panes[tab]()}
        </Tabs>
      </div>
      {tools && <aside className={cn(sessionStyles.items, styles.tools)}>{tools}</aside>}
      {tab === 'summary' && <div className={sessionStyles.below}>{children}</div>}
    </>
  );
}
