import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { AddItemForm } from '../parts/AddItemForm';
import { CopyButton } from '../parts/CopyButton';
import { type Eta, EtaBar } from '../parts/EtaBar';
import { FailureLine } from '../parts/FailureLine';
import { DecisionRow, ReadOnlyWorkItem, TaskRow } from './itemRows';
import { decisionsToPlainText, tasksToPlainText } from './minutes';
import { OverviewCard } from './OverviewCard';
import type { OverviewProps, SessionPageState } from './page';
import { RegenButton } from './RegenButton';
import { SummaryBlock } from './SummaryBlock';
import styles from './session.module.css';

// What every overview has: the summary, the tasks and the decisions of the reading on show.

type CardProps = Omit<
  OverviewProps,
  'activeArtifactTypeIds' | 'playerApiRef' | 'tools' | 'children'
> & {
  eta: Eta | null;
};

/** As they are stored, or as they were translated. */
export function shownTexts({
  viewLang,
  ...art
}: SessionPageState): Pick<SessionPageState, 'summary' | 'tasks' | 'decisions'> {
  if (viewLang === 'original') return art;
  return { summary: art.tSummary, tasks: art.tTasks, decisions: art.tDecisions };
}

export function ReadingSummary({ genLang, art, actions, derived: { canEdit }, eta }: CardProps) {
  const unreadable = art.unreadable.summary;
  const canGenerate = art.viewLang === 'original' && !unreadable;
  return (
    <SummaryBlock
      summary={shownTexts(art).summary}
      streaming={art.summaryStreaming}
      isBusy={art.summarizing}
      error={unreadable ?? art.summaryError}
      eta={eta}
      saving={art.summarySaving}
      onSummarize={canGenerate ? () => void actions.summarize(genLang) : null}
      onChange={canEdit ? art.editSummary : null}
      onCorrectWord={canEdit ? art.correctWordAt : null}
    />
  );
}

export function TasksCard({
  session: { id: sessionId },
  genLang,
  art,
  actions,
  derived: { canEdit },
  onPlay,
  eta,
}: CardProps) {
  const { t } = useTranslation();
  const { tasks } = shownTexts(art);
  const unreadable = art.unreadable.tasks;
  const canGenerate = art.viewLang === 'original' && !unreadable;
  return (
    <WorkCard
      title={t('session.tasks.title')}
      accent="task"
      items={tasks?.items}
      emptyHint={t('session.tasks.noneIdentifiedShort')}
      isBusy={art.extractingTasks}
      eta={eta}
      error={unreadable ?? art.tasksError}
      onGenerate={canGenerate ? () => actions.extractTasks(genLang) : null}
      copyTitle={t('session.tasks.copyTasks')}
      toText={tasksToPlainText}
      drawRow={(task) =>
        canEdit ? (
          <TaskRow
            key={task.id}
            item={task}
            {...{ sessionId, transcript: art.transcript }}
            onSeek={onPlay}
            onChanged={art.readAgain}
          />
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
  );
}

export function DecisionsCard({
  session: { id: sessionId },
  genLang,
  art,
  actions,
  derived: { canEdit },
  onPlay,
  eta,
}: CardProps) {
  const { t } = useTranslation();
  const { decisions } = shownTexts(art);
  const unreadable = art.unreadable.decisions;
  const canGenerate = art.viewLang === 'original' && !unreadable;
  return (
    <WorkCard
      title={t('session.decisions.title')}
      accent="decision"
      items={decisions?.items}
      emptyHint={t('session.decisions.noneIdentifiedShort')}
      isBusy={art.extractingDecisions}
      eta={eta}
      error={unreadable ?? art.decisionsError}
      onGenerate={canGenerate ? () => actions.extractDecisions(genLang) : null}
      copyTitle={t('session.decisions.copyDecisions')}
      toText={decisionsToPlainText}
      drawRow={(decision) =>
        canEdit ? (
          <DecisionRow
            key={decision.id}
            item={decision}
            {...{ sessionId, transcript: art.transcript }}
            onSeek={onPlay}
            onChanged={art.readAgain}
          />
        ) : (
          <ReadOnlyWorkItem key={decision.id} title={decision.text} body={decision.rationale} />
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
