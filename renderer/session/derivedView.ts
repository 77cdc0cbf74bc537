import type { PersonWire } from '../../shared/contracts/directory';
import type { ChunkStats, SessionListItem } from '../../shared/records';
import type { Settings } from '../../shared/settings';
import { recordedSec } from '../recording/runningRecording';
import type { Recording } from '../recording/useRecordingControl';
import { attendeeNames } from './minutes';
import { type DerivedSessionView, PRIMARY, type SessionPageState } from './page';

/** What several parts of the page work out from the session and its texts. */
export function deriveSessionView({
  item: { session, mic, systemAudio, screenshots, video },
  settings,
  isActive,
  rec,
  art,
}: {
  item: SessionListItem;
  settings: Pick<Settings, 'ownerPersonId'>;
  /** It is being recorded. */
  isActive: boolean;
  rec: Pick<Recording, 'elapsedSec'>;
  art: Pick<
    SessionPageState,
    | 'transcript'
    | 'summary'
    | 'tasks'
    | 'decisions'
    | 'mentions'
    | 'people'
    | 'viewLang'
    | 'currentExtractionId'
  >;
}): DerivedSessionView {
  const { transcript, summary, tasks, decisions, mentions, people } = art;
  const live = (mentions?.items ?? []).filter(({ dismissed }) => !dismissed);
  const personOf = new Map(people.map((person) => [person.id, person]));
  const headerPeople = live.flatMap(({ kind, personId }) => {
    const person = kind === 'person' && personOf.get(personId ?? '');
    return person ? [person] : [];
  });
  const ownerPerson = session.ownerExcluded
    ? undefined
    : personOf.get(settings.ownerPersonId ?? '');
  const media: ChunkStats[] = [mic, systemAudio, screenshots, video];
  return {
    canTranscribe: mic.count + systemAudio.count > 0,
    totalSec: totalSec(),
    headerPeople,
    ownerPerson,
    uniqHeaderPeople: [...new Set(ownerPerson ? [ownerPerson, ...headerPeople] : headerPeople)],
    headerOrgProjects: live.filter(({ kind }) => kind !== 'person'),
    hasExportContent:
      Boolean(summary?.trim() || tasks?.items.length || decisions?.items.length) ||
      attendeeNames(mentions, people).length > 0 ||
      headerPeople.some((person: PersonWire) => person.email),
    hasMedia: media.some(({ bytes }) => bytes > 0),
    canEdit: art.currentExtractionId === PRIMARY && art.viewLang === 'original',
  };

  function totalSec(): number {
    if (isActive) return rec.elapsedSec;
    if (session.endedAt) return recordedSec(session, Date.parse(session.endedAt));
    const { screenshotIntervalSec = 1 } = session;
    const lastPictureSec = Math.max(0, screenshots.count - 1) * screenshotIntervalSec;
    return Math.max(transcript?.utterances.at(-1)?.endSec ?? 0, lastPictureSec);
  }
}
