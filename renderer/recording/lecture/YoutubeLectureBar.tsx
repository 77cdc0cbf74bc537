import { useTranslation } from 'react-i18next';
import { sessionFileUrl } from '../../../shared/mediaUrl';
import { useYoutubePip } from '../../data/lecturePlayer';
import { nothing } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { parseYoutubeVideoId } from './videoLink';

/** Plays the video that a session was made from; nothing is shown for other sessions. */
export function YoutubeLectureBar({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const { openPip, isRecorded } = useYoutubePip();
  const { value: lecture } = useLoaded(sessionId, () => readLecture(sessionId), nothing);
  if (!lecture) return null;
  return (
    <Button
      variant="neutral"
      size="sm"
      title={t(isRecorded ? 'studyYoutube.playerTaken' : 'studyYoutube.watchVideo')}
      aria-disabled={isRecorded}
      onClick={() => openPip(lecture.videoId, lecture.title)}
    >
      <Icon name="video" />
      {t('studyYoutube.watchVideo')}
    </Button>
  );
}

async function readLecture(sessionId: string): Promise<{ videoId: string; title: string } | null> {
  const response = await fetch(sessionFileUrl(sessionId, 'youtube.json'));
  if (!response.ok) return null;
  const { videoId, title = '' } = await response.json();
  // The file may have come with somebody else's lesson.
  const id = parseYoutubeVideoId(String(videoId ?? ''));
  return id ? { videoId: id, title: String(title) } : null;
}
