import { useTranslation } from 'react-i18next';
import { formatMeetingDate } from '../../data/format';
import { useNavigate } from '../../data/navigation';
import { CopyButton } from '../../parts/CopyButton';
import { FailureLine } from '../../parts/FailureLine';
import { cn } from '../../ui/cn';
import { CarryOverPanel } from '../CarryOverPanel';
import { attendeeNames, buildMinutes } from '../minutes';
import type { OverviewProps } from '../page';
import { ReadingSummary, shownTexts, TasksCard } from '../readingCards';
import sessionStyles from '../session.module.css';
import { useEtaProgress } from '../useEtaProgress';
import { useGenericArtifacts } from '../useGenericArtifacts';
import { CaseCard } from './CaseCard';
import type { CaseTypeId } from './caseTypes';
import { LegalWordSplit } from './LegalWordSplit';
import styles from './legal.module.css';

const BRIEF: CaseTypeId[] = ['case_facts', 'case_developments', 'case_timeline', 'case_actors'];
const ATTENTION: CaseTypeId[] = ['case_deadlines', 'case_documents', 'open_questions'];

/** A meeting as case work: what is known of the case, and beside it what waits for the lawyer. */
export function LegalOverviewBody({ children, ...props }: OverviewProps) {
  const { session, genLang, art, activeArtifactTypeIds, onPlay } = props;
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const eta = useEtaProgress(session.id, {
    summary: art.summarizing,
    tasks: art.extractingTasks,
    decisions: false,
  });
  const { currentExtractionId, extractions, transcript } = art;
  const generic = useGenericArtifacts({
    sessionId: session.id,
    currentExtractionId,
    extractions,
    genLang,
  });
  const { summary, tasks } = shownTexts(art);
  const shows = (id: string) => activeArtifactTypeIds?.includes(id) ?? true;
  const cards = (typeIds: CaseTypeId[]) =>
    typeIds
      .filter(shows)
      .map((typeId) => <CaseCard key={typeId} {...{ typeId, session, art, generic, onPlay }} />);
  const absent = generic.customTypeIds.filter((id) => generic.items[id] === undefined);
  const unreadable = [
    ...Object.values(art.unreadable),
    ...absent.map((id) => generic.failures[id]),
  ].find(Boolean);
  const minutes = () =>
    buildMinutes({
      title: session.title,
      dateStr: formatMeetingDate(session.startedAt),
      summary,
      tasks,
      decisions: art.decisions,
      attendees: attendeeNames(art.mentions, art.people),
      view: 'rendered',
      t,
    });

  return (
    <>
      <div className={cn(sessionStyles.main, styles.file)}>
        {art.translateError && <FailureLine of={art.translateError} />}
        <h2 className="chapter">{t('session.legal.caseBrief')}</h2>
        {shows('summary') && <ReadingSummary {...props} eta={eta.summary} />}
        {cards(BRIEF)}
      </div>
      <aside className={cn(sessionStyles.items, styles.file, styles.work)}>
        <section className={styles.tools}>
          <h2>{t('session.actionsHeading')}</h2>
          <CopyButton
            size="lg"
            label={t('session.export.copyAll')}
            title={t('session.export.copyAllTooltip')}
            getText={minutes}
          />
          <LegalWordSplit
            sessionTitle={session.title}
            startedAt={session.startedAt}
            summary={summary}
            tasks={tasks?.items ?? []}
            items={generic.items}
            transcript={transcript}
            isLoading={!unreadable && (absent.length > 0 || !art.isTranscriptLoaded)}
            unreadable={unreadable}
          />
        </section>
        <h2 className="chapter">{t('session.legal.needsAttention')}</h2>
        {cards(ATTENTION)}
        {shows('tasks') && (
          <>
            <h2 className="chapter">{t('session.legal.followUp')}</h2>
            <TasksCard {...props} eta={eta.tasks} />
            {art.carryOver.length > 0 && (
              <CarryOverPanel items={art.carryOver} onOpenSession={openSession} />
            )}
          </>
        )}
      </aside>
      <div className={sessionStyles.below}>{children}</div>
    </>
  );
}
