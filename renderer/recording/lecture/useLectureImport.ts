import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Settings } from '../../../shared/settings';
import { invoke } from '../../data/bridge';
import { type CourseRef, RECORDED_PLAYER, useYoutubePip } from '../../data/lecturePlayer';
import { nothing, sessionsBus } from '../../data/sessionsBus';
import { lockedSpace } from '../../data/space';
import { useLatest } from '../../data/useLatest';
import { useLoaded } from '../../data/useLoaded';
import type { ChosenCourse } from '../../parts/CourseChoice';
import { drawCards, type NewDeck } from '../../study/material/useAddMaterial';
import { useRecording } from '../context';
import type { RecordingStartOptions } from '../useRecordingControl';
import { measurePipCrop } from './pipCrop';
import { unfiledLecture } from './unfiledLecture';
import { parseYoutubeVideoId } from './videoLink';

/** Captions become a deck; or the lecture is recorded while it plays, with its picture or without. */
export type LectureImportMode = 'quick' | 'video' | 'audio';

type LectureDeck = NewDeck & { videoTitle: string };

export type ImportOutcome =
  | { state: 'done'; deck: LectureDeck }
  /** There is a session, but it has no cards. */
  | { state: 'empty' }
  | { state: 'no-link' }
  | { state: 'failed'; failure: unknown }
  /** The recording says why. */
  | { state: 'not-started' };

const NEW_COURSE: ChosenCourse = { courseId: '', courseName: '' };
/** How long one may read that the deck is ready. */
const DONE_MS = 1500;

/** What is pasted and chosen in the dialog, and what became of it. */
export function useLectureImport(lockedCourse: CourseRef | null, close: () => void) {
  const { t } = useTranslation();
  const { openPip, closePip, isRecorded } = useYoutubePip();
  const recording = useRecording();
  /** An answer takes its time, and another recording may begin meanwhile. */
  const latest = useLatest(recording);
  const { value: hasSystemAudio = true } = useLoaded(
    'system audio',
    async () => (await invoke('recording:systemAudioSupported', {})).supported,
    nothing,
  );
  const [mode, setMode] = useState<LectureImportMode>('quick');
  const [url, setUrl] = useState('');
  const [course, setCourse] = useState(NEW_COURSE);
  const [isBusy, setIsBusy] = useState(false);
  /** The player's picture is being recorded, and nothing may lie on it. */
  const [isAside, setIsAside] = useState(false);
  const [outcome, setOutcome] = useState<ImportOutcome | null>(null);
  const [unfinished, setUnfinished] = useState<{ deck: LectureDeck; videoId: string } | null>(null);

  const isSilent = mode === 'audio' && !hasSystemAudio && !recording.recording;
  const isTaken = mode !== 'quick' && isRecorded && !isBusy;
  const canSubmit = !isBusy && url.trim() !== '' && !isSilent && !isTaken;

  const makeDeck = async (videoId: string): Promise<ImportOutcome> => {
    // Another try for the same lecture finishes the session that is there.
    const deck =
      unfinished?.videoId === videoId
        ? await drawCards(unfinished.deck)
        : await invoke('study:addYoutube', { ...courseArguments(lockedCourse, course), videoId });
    sessionsBus.emit();
    if (deck.cardCount === 0) {
      setUnfinished({ deck, videoId });
      return deck.failure ? { state: 'failed', failure: deck.failure } : { state: 'empty' };
    }
    setTimeout(() => {
      // It would be heard in whatever is being recorded, or take the place of a lecture that is.
      if (!latest.current.recording) openPip(videoId, deck.videoTitle);
      close();
    }, DONE_MS);
    return { state: 'done', deck };
  };

  const record = async (videoId: string, withVideo: boolean): Promise<ImportOutcome | null> => {
    const info = await readVideoInfo(videoId);
    const title = info?.title || t('studyYoutube.defaultTitle');
    if (latest.current.recording) {
      openPip(videoId, title);
      close();
      return null;
    }
    const settings = await invoke('settings:get', {});
    const options = startOptions(title, info?.lengthSeconds ?? 0, settings, hasSystemAudio);
    const started = await (withVideo
      ? startVideo(videoId, options)
      : latest.current.start(options));
    if (!started) return { state: 'not-started' };
    if (!withVideo) openPip(videoId, title, { ownsRecording: true });
    close();
    if (lockedCourse) await fileInto(lockedCourse, started.id);
    return null;
  };

  /** The player is there before anything is recorded, and is all that is recorded. */
  const startVideo = async (videoId: string, options: RecordingStartOptions) => {
    const { sourceId } = await invoke('recording:ownWindowSource', {});
    openPip(videoId, options.title, RECORDED_PLAYER);
    setIsAside(true);
    const screenshotCrop = await measurePipCrop();
    const started =
      screenshotCrop &&
      (await latest.current.start({
        ...options,
        withVideo: true,
        screenshotSourceId: sourceId,
        screenshotCrop,
        screenshotMaxWidth: 3840,
      }));
    if (!started) closePip();
    return started;
  };

  const submit = async () => {
    if (!canSubmit) return;
    const videoId = parseYoutubeVideoId(url);
    if (!videoId) return setOutcome({ state: 'no-link' });
    setIsBusy(true);
    setOutcome(null);
    try {
      setOutcome(await (mode === 'quick' ? makeDeck(videoId) : record(videoId, mode === 'video')));
    } catch (failure) {
      setOutcome({ state: 'failed', failure });
    }
    setIsAside(false);
    setIsBusy(false);
  };

  return {
    ...{ mode, url, setUrl, course, isBusy, isAside, outcome, canSubmit, submit, hasSystemAudio },
    isRecording: recording.recording,
    isTaken,
    startError: recording.startError,
    changeCourse: (changes: Partial<ChosenCourse>) => setCourse({ ...course, ...changes }),
    chooseMode: (next: LectureImportMode) => {
      setMode(next);
      setOutcome(null);
    },
  };
}

function courseArguments(locked: CourseRef | null, { courseId, courseName }: ChosenCourse) {
  const folderId = locked?.id || courseId;
  if (folderId) return { folderId };
  return courseName.trim() ? { courseName: courseName.trim() } : {};
}

const INFO_WITHIN_MS = 10_000;

/** Its name and length are a help, no condition; nobody waits long for them. */
function readVideoInfo(videoId: string) {
  return Promise.race([
    invoke('youtube:videoInfo', { videoId }).catch(() => null),
    new Promise<null>((resolve) => setTimeout(resolve, INFO_WITHIN_MS, null)),
  ]);
}

/** Advertisements and a slow start come on top of the lecture's length. */
const SPARE_SEC = 45;
const LONGEST_SEC = 86_400;

function startOptions(
  title: string,
  lengthSec: number,
  { lastRecordLanguage, languages, recordingAutoPipeline, productMode }: Settings,
  hasSystemAudio: boolean,
): RecordingStartOptions & { title: string } {
  const steps = recordingAutoPipeline ?? { transcribe: true, summarize: true, extract: true };
  return {
    title,
    withMic: false,
    withSystemAudio: true,
    captureAppAudio: true,
    withScreenshots: false,
    language: lastRecordLanguage ?? languages[0] ?? 'en',
    ...(lengthSec > 0 && { autoStopSec: Math.min(LONGEST_SEC, Math.ceil(lengthSec) + SPARE_SEC) }),
    // Nothing can be read in a silent video.
    ...(hasSystemAudio && { afterStop: steps }),
    // A lecture is study material, from whatever page it was opened.
    space: lockedSpace(productMode) ?? 'study',
  };
}

async function fileInto(course: CourseRef, sessionId: string): Promise<void> {
  try {
    await invoke('folders:addSession', { folderId: course.id, sessionId });
    sessionsBus.emit(sessionId);
  } catch {
    unfiledLecture.set(course.name); // the recording goes on all the same
  }
}
