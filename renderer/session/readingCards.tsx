import type { ComponentType } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { AddItemForm } from '../parts/AddItemForm';
import { CopyButton } from '../parts/CopyButton';
import { FailureLine } from '../parts/FailureLine';
import { type Eta, EtaBar } from './EtaBar';
import { DecisionRow, ReadOnlyWorkItem, type RowProps, TaskRow } from './itemRows';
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

export function TasksCard(props: CardProps) {
  const { t } = useTranslation();
  const { session, genLang, art, actions } = props;
  return (
    <WorkCard
      {...props}
      kind="tasks"
      accent="task"
      items={shownTexts(art).tasks?.items}
      isBusy={art.extractingTasks}
      error={art.tasksError}
      onGenerate={() => actions.extractTasks(genLang)}
      copyTitle={t('session.tasks.copyTasks')}
      toText={tasksToPlainText}
      Row={TaskRow}
      textsOf={({ title, notes }) => ({ title, body: notes })}
      longest={1024}
      onAdd={(title) => invoke('tasks:add', { sessionId: session.id, title })}
    />
  );
}

export function DecisionsCard(props: CardProps) {
  const { t } = useTranslation();
  const { session, genLang, art, actions } = props;
  return (
    <WorkCard
      {...props}
      kind="decisions"
      accent="decision"
      items={shownTexts(art).decisions?.items}
      isBusy={art.extractingDecisions}
      error={art.decisionsError}
      onGenerate={() => actions.extractDecisions(genLang)}
      copyTitle={t('session.decisions.copyDecisions')}
      toText={decisionsToPlainText}
      Row={DecisionRow}
      textsOf={({ text, rationale }) => ({ title: text, body: rationale })}
      longest={2048}
      onAdd={(text) => invoke('decisions:add', { sessionId: session.id, text })}
    />
  );
}

/** The list of tasks or of decisions, with what makes, copies and extends it. */
function WorkCard<Item extends { id: string }>({
  session,
  art,
  derived: { canEdit },
  onPlay,
  eta,
  kind,
  accent,
  items,
  isBusy,
  error,
  onGenerate,
  copyTitle,
  toText,
  Row,
  textsOf,
  longest,
  onAdd,
}: CardProps & {
  kind: 'tasks' | 'decisions';
  accent: 'task' | 'decision';
  items: Item[] | undefined;
  isBusy: boolean;
  error: string | null;
  onGenerate: () => Promise<void>;
  copyTitle: string;
  toText: (items: Item[]) => string;
  Row: ComponentType<RowProps<Item>>;
  /** For where an item can only be read. */
  textsOf: (item: Item) => { title: string; body?: string };
  /** How many characters a new item may have. */
  longest: number;
  onAdd: (text: string) => Promise<unknown>;
}) {
  const { t } = useTranslation();
  const unreadable = art.unreadable[kind];
  const problem = unreadable ?? error;
  const canGenerate = art.viewLang === 'original' && !unreadable;
  return (
    <OverviewCard
      title={t(`session.${kind}.title`)}
      accent={accent}
      emptyHint={t(`session.${kind}.noneIdentifiedShort`)}
      count={items?.length ?? null}
      isBusy={isBusy}
      onMissing={!items && canGenerate ? onGenerate : null}
      headerAction={
        items && (
          <>
            {canGenerate && (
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
      {problem && !isBusy && <FailureLine of={problem} />}
      {items?.map((item) =>
        canEdit ? (
          <Row
            key={item.id}
            item={item}
            sessionId={session.id}
            transcript={art.transcript}
            onSeek={onPlay}
            onChanged={art.readAgain}
          />
        ) : (
          <ReadOnlyWorkItem key={item.id} {...textsOf(item)} />
        ),
      )}
      {canEdit && items && (
        <AddItemForm
          placeholder={t(`session.${kind}.addEnter`)}
          maxLength={longest}
          onAdd={async (text) => {
            await onAdd(text);
            void art.readAgain();
          }}
        />
      )}
    </OverviewCard>
  );
}
