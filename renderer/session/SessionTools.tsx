import { useTranslation } from 'react-i18next';
import type { SessionListItem } from '../../shared/records';
import type { Session } from '../../shared/session';
import { formatMeetingDate } from '../data/format';
import { CopyButton } from '../parts/CopyButton';
import { EmailSummaryControl } from './EmailSummaryControl';
import { attendeeNames, buildMinutes } from './minutes';
import type { DerivedSessionView, SessionActions, SessionPageState } from './page';
import { SessionSizes } from './SessionSizes';
import styles from './SessionTools.module.css';
import { revealSession } from './sessionRequests';
import { WordExportButton } from './WordExportButton';

/** The margin's tools: what is done with a finished meeting, and what it takes on the disk. */
export function SessionTools({
  item: { session, mic, systemAudio, screenshots, video },
  art,
  actions,
  derived,
  isLive,
}: {
  item: SessionListItem;
  art: SessionPageState;
  actions: SessionActions;
  derived: DerivedSessionView;
  isLive: boolean;
}) {
  const { t } = useTranslation();
  const { hasExportContent, hasMedia } = derived;
  if (!hasExportContent && !hasMedia) return null;
  return (
    <div className={styles.tools}>
      {hasExportContent && (
        <section>
          <h2>{t('session.actionsHeading')}</h2>
          <ExportTools {...{ session, art, derived }} />
        </section>
      )}
      {hasMedia && (
        <SessionSizes
          audioBytes={mic.bytes + systemAudio.bytes}
          screenshotBytes={screenshots.bytes}
          videoBytes={video.bytes}
          sessionId={session.id}
          sources={session.sources}
          isLive={isLive}
          onReveal={() => revealSession(session.id)}
          onDelete={() => void actions.onClickDelete()}
          onDeleteType={(kind) => void actions.onClickDeleteType(kind)}
        />
      )}
    </div>
  );
}

/** The ways in which a session's minutes leave the program. */
export function ExportTools({
  session,
  art,
  derived,
}: {
  session: Session;
  art: SessionPageState;
  derived: DerivedSessionView;
}) {
  const { t } = useTranslation();
  /** Made when it is asked for, so that it holds what the page shows by then. */
  const minutes = (view: 'raw' | 'rendered') =>
    buildMinutes({
      title: session.title,
      dateStr: formatMeetingDate(session.startedAt),
      summary: art.summary,
      tasks: art.tasks,
      decisions: art.decisions,
      attendees: attendeeNames(art.mentions, art.people),
      view,
      t,
    });
  return (
    <>
      {derived.headerPeople.some(({ email }) => email) && (
        <EmailSummaryControl
          sessionId={session.id}
          title={session.title}
          getMinutesMarkdown={() => minutes('raw')}
        />
      )}
      <CopyButton
        size="lg"
        label={t('session.export.copyAll')}
        title={t('session.export.copyAllTooltip')}
        getText={() => minutes('rendered')}
      />
      <WordExportButton title={session.title} getMarkdown={() => minutes('raw')} />
    </>
  );
}
