import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelOutput } from '../../shared/contracts';
import { invoke } from '../data/bridge';
import { createStore } from '../data/createStore';
import { formatMoment, withOwnKeys } from '../data/format';
import { useKeptState } from '../data/keptState';
import { useLatest } from '../data/useLatest';
import { useLoaded } from '../data/useLoaded';
import { useOnLeave } from '../data/useOnLeave';
import { FailureLine } from '../parts/FailureLine';
import { ToolButton } from '../parts/ToolButton';
import { Button } from '../ui/Button';
import { Textarea } from '../ui/fields';
import { keepFocusIn } from '../ui/focus';
import { Icon } from '../ui/Icon';
import type { PlayerApi } from './playerApi';
import styles from './videoNotes.module.css';

type VideoNote = ChannelOutput<'videoNotes:list'>['notes'][number];

const MOST_CHARACTERS = 4096;

/** Several panels may show the notes of one recording. */
const changes = createStore({});

/**
 * Short notes that are pinned to a second of the recording. The time comes from the player on the page,
 * through `playerApiRef`, or from whoever shows the panel.
 */
export function VideoNotesPanel({
  sessionId,
  currentSec = 0,
  onSeek,
  playerApiRef,
  variant = 'default',
  showHeading = true,
}: {
  sessionId: string;
  currentSec?: number;
  /** Plays from there. */
  onSeek?: (sec: number) => void;
  playerApiRef?: RefObject<PlayerApi | null>;
  /** In a "sidebar" the list scrolls by itself. */
  variant?: 'default' | 'sidebar';
  showHeading?: boolean;
}) {
  const { t } = useTranslation();
  const polledSec = usePolledSec(playerApiRef);
  const nowSec = playerApiRef ? polledSec : currentSec;
  const loaded = useLoaded(
    sessionId,
    () => invoke('videoNotes:list', { sessionId }),
    (readAgain) => changes.subscribe(readAgain),
  );
  const notes = loaded.value?.notes ?? [];
  // What was begun is there again when the user comes back to the page; null: nothing is written.
  const [draft, setDraft] = useKeptState<string | null>(`video note ${sessionId}`, null);
  const panel = useRef<HTMLElement>(null);
  useEffect(() => (panel.current ? keepFocusIn(panel.current) : undefined), []);
  const seek = (sec: number) => {
    if (playerApiRef?.current) playerApiRef.current.seek(sec);
    else onSeek?.(sec);
  };
  const addTitle = t('videoNotes.addAt', { time: formatMoment(nowSec) });
  return (
    <section
      ref={panel}
      className={styles.panel}
      data-variant={variant}
      aria-label={t('videoNotes.title')}
    >
      <header>
        {showHeading && (
          <>
            <h2>
              <Icon name="notebook" />
              {t('videoNotes.title')}
              {notes.length > 0 && <small>{notes.length}</small>}
            </h2>
            <p>{t('videoNotes.subtitle')}</p>
          </>
        )}
        {draft === null && (
          <Button
            variant="neutral"
            size="sm"
            title={addTitle}
            aria-label={addTitle}
            onClick={() => setDraft('')}
          >
            <Icon name="plus" />
            {formatMoment(nowSec)}
          </Button>
        )}
      </header>
      {draft !== null && (
        <Composer
          text={draft}
          nowSec={nowSec}
          onChange={setDraft}
          onSave={(text) => {
            const seekSec = playerApiRef?.current?.getCurrentSec() ?? nowSec;
            return invoke('videoNotes:add', { sessionId, seekSec, text });
          }}
          onClose={() => setDraft(null)}
        />
      )}
      {loaded.error && <FailureLine of={loaded.error} />}
      {loaded.value && notes.length === 0 && draft === null && (
        <button type="button" className={styles.empty} onClick={() => setDraft('')}>
          {t('videoNotes.empty')}
        </button>
      )}
      <ul>
        {notes.map((note) => (
          <NoteRow key={note.id} sessionId={sessionId} note={note} onSeek={seek} />
        ))}
      </ul>
    </section>
  );
}

function Composer({
  text,
  nowSec,
  onChange,
  onSave,
  onClose,
}: {
  text: string;
  nowSec: number;
  onChange: (text: string) => void;
  onSave: (text: string) => Promise<unknown>;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { isBusy, failure, run } = useChange();
  const save = async () => {
    const trimmed = text.trim();
    if (trimmed && (await run(() => onSave(trimmed)))) onClose();
  };
  // On another page it waits for the user to come back; a closed window forgets it.
  const keep = useLatest(save);
  useEffect(() => {
    const leave = () => void keep.current();
    window.addEventListener('pagehide', leave);
    return () => window.removeEventListener('pagehide', leave);
  }, [keep]);
  return (
    <div className={styles.composer}>
      <p>
        <Icon name="clock" />
        {formatMoment(nowSec)}
      </p>
      <NoteField
        {...{ text, onChange, isBusy }}
        label={t('videoNotes.placeholder')}
        onSave={() => void save()}
        onCancel={onClose}
      />
      {Boolean(failure) && <FailureLine of={failure} />}
      <footer>
        <small>{withOwnKeys(t('videoNotes.shortcut'))}</small>
        <Button variant="ghost" size="sm" disabled={isBusy} onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button size="sm" disabled={isBusy || !text.trim()} onClick={() => void save()}>
          {t('videoNotes.save')}
        </Button>
      </footer>
    </div>
  );
}

function NoteRow({
  sessionId,
  note: { id, seekSec, text },
  onSeek,
}: {
  sessionId: string;
  note: VideoNote;
  onSeek: (sec: number) => void;
}) {
  const { t } = useTranslation();
  const { isBusy, failure, run } = useChange();
  /** Null while nobody edits it. What can't be stored stays here. */
  const [edited, setEdited] = useState<string | null>(null);
  const save = async () => {
    if (edited === null) return;
    const changed = edited.trim();
    const isSaved =
      changed === text.trim() ||
      (await run(() => invoke('videoNotes:update', { sessionId, id, text: changed })));
    if (isSaved) setEdited(null);
  };
  useOnLeave(save);

  const isOpen = edited !== null;
  /** A press beside the field would be taken for leaving it. */
  const keepFocus = { onMouseDown: (event: { preventDefault(): void }) => event.preventDefault() };
  return (
    <li>
      <button
        type="button"
        className={styles.time}
        title={t('videoNotes.jumpTo')}
        onClick={() => onSeek(seekSec)}
      >
        <Icon name="clock" />
        {formatMoment(seekSec)}
      </button>
      {isOpen ? (
        <NoteField
          {...{ isBusy }}
          text={edited}
          onChange={setEdited}
          label={t('videoNotes.edit')}
          onSave={() => void save()}
          onCancel={() => setEdited(null)}
          onBlur={() => void save()}
        />
      ) : (
        <p>{text}</p>
      )}
      <span className={styles.tools} data-open={isOpen || undefined}>
        {isOpen ? (
          <>
            <ToolButton
              icon="x"
              title={t('common.cancel')}
              onClick={() => setEdited(null)}
              {...keepFocus}
            />
            <ToolButton
              icon="check"
              title={t('videoNotes.save')}
              onClick={() => void save()}
              {...keepFocus}
            />
          </>
        ) : (
          <>
            <ToolButton icon="pen" title={t('videoNotes.edit')} onClick={() => setEdited(text)} />
            <ToolButton
              icon="trash"
              title={t('common.delete')}
              disabled={isBusy}
              onClick={() => void run(() => invoke('videoNotes:remove', { sessionId, id }))}
            />
          </>
        )}
      </span>
      {Boolean(failure) && <FailureLine of={failure} />}
    </li>
  );
}

function NoteField({
  text,
  label,
  isBusy,
  onChange,
  onSave,
  onCancel,
  onBlur,
}: {
  text: string;
  label: string;
  isBusy: boolean;
  onChange: (text: string) => void;
  onSave: () => void;
  onCancel: () => void;
  onBlur?: () => void;
}) {
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey } = event;
    if (key === 'Escape') onCancel();
    else if (key === 'Enter' && (ctrlKey || metaKey)) onSave();
    else return;
    event.preventDefault();
  };
  return (
    <Textarea
      autoFocus
      rows={3}
      maxLength={MOST_CHARACTERS}
      placeholder={label}
      aria-label={label}
      readOnly={isBusy}
      value={text}
      onChange={({ target }) => onChange(target.value)}
      {...{ onKeyDown, onBlur }}
    />
  );
}

/** One change of the notes at a time. `run` answers whether it was stored; all panels show it then. */
function useChange() {
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);
  const runs = useRef(false);
  const run = async (change: () => Promise<unknown>): Promise<boolean> => {
    if (runs.current) return false;
    runs.current = true;
    setIsBusy(true);
    setFailure(null);
    try {
      await change();
      changes.set({});
      return true;
    } catch (error) {
      setFailure(error);
      return false;
    } finally {
      runs.current = false;
      setIsBusy(false);
    }
  };
  return { isBusy, failure, run };
}

const POLL_MS = 250;

function usePolledSec(player: RefObject<PlayerApi | null> | undefined): number {
  const [sec, setSec] = useState(0);
  useEffect(() => {
    if (!player) return;
    const timer = setInterval(() => setSec(player.current?.getCurrentSec() ?? 0), POLL_MS);
    return () => clearInterval(timer);
  }, [player]);
  return sec;
}
