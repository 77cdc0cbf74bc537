import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import type { SessionListItem } from '../../shared/records';
import { invoke } from '../data/bridge';
import { formatDateTime, formatSec } from '../data/format';
import { sessionsBus } from '../data/sessionsBus';
import { FailureLine } from '../parts/FailureLine';
import { YoutubeLectureBar } from '../recording/lecture/YoutubeLectureBar';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Cover } from './Cover';
import { EditableText } from './EditableText';
import { FolderBreadcrumb } from './FolderBreadcrumb';
import { HeaderPeopleRow } from './HeaderPeopleRow';
import styles from './header.module.css';
import { PipelineFailure, PipelineIndicator } from './PipelineIndicator';
import { PlayerToggleButton } from './PlayerToggleButton';
import type { DerivedSessionView, SessionActions, SessionPageState } from './page';
import { SendToPhoneButton } from './phone/SendToPhoneButton';
import { SessionMoreMenu } from './SessionMoreMenu';
import { SessionSizes } from './SessionSizes';
import { SuggestedTitleChip } from './SuggestedTitleChip';
import { revealSession } from './sessionRequests';
import { TagsRow } from './TagsRow';
import type { PlayerToggle } from './usePlayerPlace';

/** What names, files and steers a session. */
export function SessionDetailHeader({
  item,
  art,
  actions,
  derived,
  genLang,
  activeArtifactTypeIds,
  isLive,
  onContinue,
  onMoveToFolder,
  onShowLectureTools,
  playerToggle,
}: {
  item: SessionListItem;
  art: SessionPageState;
  actions: SessionActions;
  derived: DerivedSessionView;
  genLang: string | undefined;
  activeArtifactTypeIds: string[] | null;
  isLive: boolean;
  onContinue: (() => void) | null;
  onMoveToFolder: () => void;
  onShowLectureTools: (() => void) | null;
  playerToggle: PlayerToggle | null;
}) {
  const { t } = useTranslation();
  const { session } = item;
  const { id: sessionId, title, space, favorite = false, suggestedTitle = '' } = session;
  const isEditTab = art.activeTab === 'edit';
  const changed = () => sessionsBus.emit(sessionId);
  return (
    <header>
      <div className={styles.placement}>
        <FolderBreadcrumb sessionId={sessionId} space={space} onFile={onMoveToFolder} />
        <TagsRow sessionId={sessionId} tags={session.tags ?? NO_TAGS} />
        <PipelineIndicator sessionId={sessionId} />
      </div>

      <div className={styles.headline}>
        <Cover item={item} playerToggle={playerToggle} />
        <div className={styles.text}>
          <h1>
            <EditableText
              value={title}
              maxLength={512}
              onSave={(next) =>
                invoke('sessions:updateTitle', { sessionId, title: next }).then(changed)
              }
            />
          </h1>
          <p className="dateline">
            {formatDateTime(session.startedAt)}
            {/* What was never recorded, such as a sample, took no time. */}
            {!isLive && derived.totalSec >= 1 && (
              <Duration sec={derived.totalSec} playerToggle={playerToggle} />
            )}
          </p>
          {suggestedTitle.trim() && suggestedTitle.trim() !== title.trim() && (
            <SuggestedTitleChip sessionId={sessionId} suggestion={suggestedTitle} />
          )}
        </div>
        <div className={styles.cluster}>
          {!derived.hasMedia && session.sources.includes('imported') && (
            <YoutubeLectureBar sessionId={sessionId} />
          )}
          {session.status === 'error' && <RecoverButton sessionId={sessionId} />}
          {space === 'study' && !isLive && (
            <SendToPhoneButton
              sessionId={sessionId}
              hasAudio={item.mic.bytes + item.systemAudio.bytes > 0}
            />
          )}
          <Button
            variant="ghost"
            size="icon-sm"
            title={t(favorite ? 'session.favorite.remove' : 'session.favorite.add')}
            aria-label={t(favorite ? 'session.favorite.remove' : 'session.favorite.add')}
            onClick={() =>
              invoke('sessions:setFavorite', { sessionId, favorite: !favorite }).then(
                changed,
                () => {},
              )
            }
          >
            <Icon name="star" className={favorite ? styles.favorite : undefined} />
          </Button>
          <SessionMoreMenu
            {...{ sessionId, space, art, actions, genLang, activeArtifactTypeIds }}
            {...{ onContinue, onMoveToFolder, onShowLectureTools, isLive }}
          />
          <Button
            variant="neutral"
            size="sm"
            title={t(isEditTab ? 'session.tab.backToOverview' : 'session.tab.edit')}
            onClick={() => art.setActiveTab(isEditTab ? 'overview' : 'edit')}
          >
            <Icon name={isEditTab ? 'chevron-left' : 'pen'} />
            {t(isEditTab ? 'session.tab.back' : 'session.tab.editShort')}
          </Button>
        </div>
      </div>

      {space !== 'study' && <HeaderPeopleRow {...{ session, art, actions, derived }} />}
      {art.notesText.trim() && (
        <HeaderNote text={art.notesText.trim()} onOpen={() => art.setNotesOpen(true)} />
      )}
      {typeof art.notesSaving === 'object' && <FailureLine of={art.notesSaving.error} />}
      <PipelineFailure sessionId={sessionId} toldBelow={art.transcribeError} />
      {isEditTab && (
        <div className={styles.storage}>
          <SessionSizes
            audioBytes={item.mic.bytes + item.systemAudio.bytes}
            screenshotBytes={item.screenshots.bytes}
            videoBytes={item.video.bytes}
            sessionId={sessionId}
            sources={session.sources}
            isLive={isLive}
            onReveal={() => revealSession(sessionId)}
            onDelete={() => void actions.onClickDelete()}
            onDeleteType={(kind) => void actions.onClickDeleteType(kind)}
          />
        </div>
      )}
    </header>
  );
}

const NO_TAGS: string[] = [];

export function HeaderNote({ text, onOpen }: { text: string; onOpen: () => void }) {
  const { t } = useTranslation();
  return (
    <button
      type="button"
      className={`note ${styles.note}`}
      title={t('session.note.edit')}
      onClick={onOpen}
    >
      <b>{t('session.note.label')}</b>
      {text}
    </button>
  );
}

/** For a session whose recording ended badly: takes up what reached the disk. */
function RecoverButton({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const [problem, setProblem] = useState<string | null>(null);
  const recover = async () => {
    setProblem(null);
    try {
      const { recovered } = await invoke('sessions:repair', { sessionId });
      if (recovered) sessionsBus.emit(sessionId);
      else setProblem(t('session.recover.nothingToRecover'));
    } catch (failure) {
      setProblem(messageOf(failure));
    }
  };
  return (
    <>
      {problem && <FailureLine of={problem} />}
      <Button
        variant="secondary"
        size="sm"
        title={t('session.recover.tooltip')}
        onClick={() => void recover()}
      >
        {t('session.recover.button')}
      </Button>
    </>
  );
}

function Duration({ sec, playerToggle }: { sec: number; playerToggle: PlayerToggle | null }) {
  if (!playerToggle) return ` · ${formatSec(sec)}`;
  return (
    <PlayerToggleButton toggle={playerToggle} className={styles.durationToggle}>
      {formatSec(sec)}
    </PlayerToggleButton>
  );
}
