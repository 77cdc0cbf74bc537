import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { CopyButton } from '../parts/CopyButton';
import { type Eta, EtaBar } from '../parts/EtaBar';
import { FailureLine } from '../parts/FailureLine';
import { ArtifactNav } from './ArtifactNav';
import { CarryOverPanel } from './CarryOverPanel';
import { GenericArtifactsPanel } from './GenericArtifactsPanel';
import { AddItemForm, DecisionRow, ReadOnlyWorkItem, TaskRow } from './itemRows';
import { decisionsToPlainText, tasksToPlainText } from './minutes';
import { OverviewCard } from './OverviewCard';
import type { OverviewProps } from './page';
import { RegenButton } from './RegenButton';
import { SummaryBlock } from './SummaryBlock';
import styles from './session.module.css';
import { useEtaProgress } from './useEtaProgress';
import { useGenericArtifacts } from './useGenericArtifacts';

/** A meeting as it is read: its summary, and beside it what is to be done and what was decided. */
export function OverviewBody({
  session: { id: sessionId },
  genLang,
  art,
  actions,
  derived: { canEdit },
  activeArtifactTypeIds,
  onPlay,
  tools,
  children,
}: OverviewProps) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const { unreadable } = art;
  const eta = useEtaProgress(sessionId, {
    summary: art.summarizing,
    tasks: art.extractingTasks,
    decisions: art.extractingDecisions,
  });
  const { currentExtractionId, extractions } = art;
  const generic = useGenericArtifacts({ sessionId, currentExtractionId, extractions, genLang });
  const hasFurther = generic.customTypeIds.length > 0;
  const isShown = (id: string) => activeArtifactTypeIds?.includes(id) ?? true;
  const isTranslated = art.viewLang !== 'original';
  const summary = isTranslated ? art.tSummary : art.summary;
  const tasks = isTranslated ? art.tTasks : art.tasks;
  const decisions = isTranslated ? art.tDecisions : art.decisions;
  const row = {
    sessionId,
    transcript: art.transcript,
    onSeek: onPlay,
    onChanged: art.readAgain,
  };

  return (
    <>
      <div className={styles.main}>
        {art.translateError && <FailureLine of={art.translateError} />}
        {isShown('summary') && (
          <SummaryBlock
            summary={summary}
            streaming={art.summaryStreaming}
            isBusy={art.summarizing}
            error={unreadable.summary ?? art.summaryError}
            eta={eta.summary}
            saving={art.summarySaving}
            onSummarize={
              isTranslated || unreadable.summary ? null : () => void actions.summarize(genLang)
            }
            onChange={canEdit ? art.editSummary : null}
            onCorrectWord={canEdit ? art.correctWordAt : null}
          />
        )}
        {art.carryOver.length > 0 && (
          <CarryOverPanel items={art.carryOver} onOpenSession={openSession} />
        )}
        {hasFurther && (
          <GenericArtifactsPanel
            sessionId={sessionId}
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
          {isShown('tasks') && (
            <WorkCard
              title={t('session.tasks.title')}
              accent="task"
              items={tasks?.items}
              emptyHint={t('session.tasks.noneIdentifiedShort')}
              isBusy={art.extractingTasks}
              eta={eta.tasks}
              error={unreadable.tasks ?? art.tasksError}
              onGenerate={
                isTranslated || unreadable.tasks ? null : () => actions.extractTasks(genLang)
              }
              copyTitle={t('session.tasks.copyTasks')}
              toText={tasksToPlainText}
              drawRow={(task) =>
                canEdit ? (
                  <TaskRow key={task.id} item={task} {...row} />
                ) : (
                  <ReadOnlyWorkItem key={task.id} title={task.title} body={task.notes} />
                )
              }
            >
              {canEdit && tasks && (
                <AddItemForm
                  placeholder={t('session.tasks.addEnter')}
                  maxLength={1024}
                  onAdd={async (title) => {
                    await invoke('tasks:add', { sessionId, title });
                    void art.readAgain();
                  }}
                />
              )}
            </WorkCard>
          )}
          {isShown('decisions') && (
            <WorkCard
              title={t('session.decisions.title')}
              accent="decision"
              items={decisions?.items}
              emptyHint={t('session.decisions.noneIdentifiedShort')}
              isBusy={art.extractingDecisions}
              eta={eta.decisions}
              error={unreadable.decisions ?? art.decisionsError}
              onGenerate={
                isTranslated || unreadable.decisions
                  ? null
                  : () => actions.extractDecisions(genLang)
              }
              copyTitle={t('session.decisions.copyDecisions')}
              toText={decisionsToPlainText}
              drawRow={(decision) =>
                canEdit ? (
                  <DecisionRow key={decision.id} item={decision} {...row} />
                ) : (
                  <ReadOnlyWorkItem
                    key={decision.id}
                    title={decision.text}
                    body={decision.rationale}
                  />
                )
              }
            >
              {canEdit && decisions && (
                <AddItemForm
                  placeholder={t('session.decisions.addEnter')}
                  maxLength={2048}
                  onAdd={async (text) => {
                    await invoke('decisions:add', { sessionId, text });
                    void art.readAgain();
                  }}
                />
              )}
            </WorkCard>
          )}
          {tools}
        </aside>
      )}
      <div className={styles.below}>{children}</div>
    </>
  );
}

/** The list of tasks or of decisions, with what makes, copies and extends it. */
function WorkCard<Item>({
  items,
  isBusy,
  eta,
  error,
  onGenerate,
  copyTitle,
  toText,
  drawRow,
  children,
  ...card
}: {
  title: string;
  accent: 'task' | 'decision';
  items: Item[] | undefined;
  emptyHint: string;
  isBusy: boolean;
  eta: Eta | null;
  error: string | null;
  /** Null where nothing may be made anew. */
  onGenerate: (() => Promise<void>) | null;
  copyTitle: string;
  toText: (items: Item[]) => string;
  drawRow: (item: Item) => ReactNode;
  children: ReactNode;
}) {
  return (
    <OverviewCard
      {...card}
      count={items?.length ?? null}
      isBusy={isBusy}
      onMissing={items ? null : onGenerate}
      headerAction={
        items && (
          <>
            {onGenerate && (
              <RegenButton busy={isBusy} hasItems={items.length > 0} onClick={onGenerate} />
            )}
            {items.length > 0 && <CopyButton title={copyTitle} getText={() => toText(items)} />}
          </>
        )
      }
    >
      {isBusy && eta && (
        <div className={styles.progress}>
          <EtaBar eta={eta} />
        </div>
      )}
      {error && !isBusy && <FailureLine of={error} />}
      {items?.map(drawRow)}
      {children}
    </OverviewCard>
  );
}
