import { useNavigate } from '../data/navigation';
import { FailureLine } from '../parts/FailureLine';
import { ArtifactNav } from './ArtifactNav';
import { CarryOverPanel } from './CarryOverPanel';
import { GenericArtifactsPanel } from './GenericArtifactsPanel';
import type { OverviewProps } from './page';
import { DecisionsCard, ReadingSummary, TasksCard } from './readingCards';
import styles from './session.module.css';
import { useEtaProgress } from './useEtaProgress';
import { useGenericArtifacts } from './useGenericArtifacts';

/** A meeting as it is read: its summary, and beside it what is to be done and what was decided. */
export function OverviewBody({ tools, children, ...props }: OverviewProps) {
  const { session, genLang, art, activeArtifactTypeIds } = props;
  const { openSession } = useNavigate();
  const eta = useEtaProgress(session.id, {
    summary: art.summarizing,
    tasks: art.extractingTasks,
    decisions: art.extractingDecisions,
  });
  const { currentExtractionId, extractions } = art;
  const generic = useGenericArtifacts({
    sessionId: session.id,
    currentExtractionId,
    extractions,
    genLang,
  });
  const hasFurther = generic.customTypeIds.length > 0;
  const isShown = (id: string) => activeArtifactTypeIds?.includes(id) ?? true;

  return (
    <>
      <div className={styles.main}>
        {art.translateError && <FailureLine of={art.translateError} />}
        {isShown('summary') && <ReadingSummary {...props} eta={eta.summary} />}
        {art.carryOver.length > 0 && (
          <CarryOverPanel items={art.carryOver} onOpenSession={openSession} />
        )}
        {hasFurther && (
          <GenericArtifactsPanel
            sessionId={session.id}
            transcript={art.transcript}
            generic={generic}
          />
        )}
      </div>
      {(isShown('tasks') || isShown('decisions') || hasFurther) && (
        <aside className={styles.items}>
          {hasFurther && (
            <ArtifactNav artifactTypeIds={activeArtifactTypeIds ?? []} variant="default" />
          )}
          {isShown('tasks') && <TasksCard {...props} eta={eta.tasks} />}
          {isShown('decisions') && <DecisionsCard {...props} eta={eta.decisions} />}
          {tools}
        </aside>
      )}
      <div className={styles.below}>{children}</div>
    </>
  );
}
