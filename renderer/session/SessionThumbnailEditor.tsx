import { type ChangeEvent, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelInput } from '../../shared/contracts';
import { sessionFileUrl } from '../../shared/mediaUrl';
import type { SessionListItem } from '../../shared/records';
import { invoke } from '../data/bridge';
import { formatDateTime, formatElapsed } from '../data/format';
import { nothing, sessionsBus } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { SessionPicture } from '../parts/SessionPicture';
import { sampled } from '../player/reviewTimeline';
import { Button } from '../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/Dialog';
import { Icon } from '../ui/Icon';
import { ErrorLine } from '../ui/messages';
import { renderGeneratedThumbnail } from './generatedCover';
import styles from './SessionThumbnailEditor.module.css';

const TABS = ['frame', 'generate', 'upload'] as const;
type Tab = (typeof TABS)[number];
type NewCover = Parameters<typeof coverRequest>[1];

const MOST_SHOTS = 48;
const MOST_IMAGE_BYTES = 8 * 1024 * 1024;
const PRESET_COLORS = [
  '#0f172a',
  '#1e3a5f',
  '#134e4a',
  '#3f1d5c',
  '#422006',
  '#1c1917',
  '#881337',
  '#1d4ed8',
];

/** Chooses the picture that stands for a session: out of the recording, made of its title, or the user's. */
export function SessionThumbnailEditor({
  item,
  onClose,
}: {
  item: SessionListItem;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { session, thumbnailPath } = item;
  const { id: sessionId, thumbnail } = session;
  const [tab, setTab] = useState<Tab>(
    thumbnail?.kind === 'generated' ? 'generate' : (thumbnail?.kind ?? 'frame'),
  );
  const [isSaving, setIsSaving] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);
  const [chosen, setChosen] = useState(
    thumbnail?.kind === 'frame' ? thumbnail.screenshotPath : null,
  );
  const [videoFrame, setVideoFrame] = useState<string | null>(null);
  const [upload, setUpload] = useState<string | null>(null);
  const [color, setColor] = useState(
    thumbnail?.kind === 'generated' ? thumbnail.backgroundColor : (PRESET_COLORS[0] ?? ''),
  );

  const { shots, videoUrl, markBroken } = useFrames(sessionId);
  // The picture that was chosen may have been thinned out since.
  const shown = shots.find(({ path }) => path === chosen) ?? shots[Math.floor(shots.length / 2)];
  const shotPath = shown?.path;
  const date = formatDateTime(session.startedAt);
  const generated = useMemo(
    () => (tab === 'generate' ? renderGeneratedThumbnail(session.title, date, color) : ''),
    [tab, session.title, date, color],
  );

  const save = async (cover: NewCover) => {
    setIsSaving(true);
    setFailure(null);
    try {
      await invoke('sessions:setThumbnail', coverRequest(sessionId, cover));
      sessionsBus.emit(sessionId);
      onClose();
    } catch (error) {
      setFailure(error);
      setIsSaving(false);
    }
  };
  const covers: Record<Tab, NewCover | null> = {
    frame: videoFrame
      ? { source: 'upload', pngDataUrl: videoFrame }
      : shotPath
        ? { source: 'frame', screenshotPath: shotPath }
        : null,
    generate: { source: 'generated', backgroundColor: color, pngDataUrl: generated },
    upload: upload ? { source: 'upload', pngDataUrl: upload } : null,
  };
  const cover = covers[tab];
  const preview =
    tab === 'generate'
      ? generated
      : tab === 'upload'
        ? upload
        : (videoFrame ?? (shotPath && sessionFileUrl(sessionId, shotPath)));
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className={styles.editor}>
        <div className={styles.head}>
          <div className={styles.now}>
            {preview ? <img src={preview} alt="" /> : <SessionPicture item={item} />}
          </div>
          <DialogHeader>
            <DialogTitle>{t('thumbnail.title')}</DialogTitle>
            <DialogDescription>{t('thumbnail.subtitle')}</DialogDescription>
          </DialogHeader>
        </div>
        <div className="segmented">
          {TABS.map((choice) => (
            <button
              type="button"
              key={choice}
              aria-pressed={choice === tab}
              onClick={() => setTab(choice)}
            >
              {t(`thumbnail.tab.${choice}`)}
            </button>
          ))}
        </div>

        <div className={styles.body}>
          {tab === 'frame' && (
            <>
              {shots.length > 0 && (
                <div className={styles.shots}>
                  {sampled(shots, MOST_SHOTS).map(({ path, atSec }) => (
                    <button
                      type="button"
                      key={path}
                      title={t('thumbnail.frameTitle')}
                      aria-pressed={path === shotPath && !videoFrame}
                      onClick={() => {
                        setChosen(path);
                        setVideoFrame(null);
                      }}
                      onDoubleClick={() => void save({ source: 'frame', screenshotPath: path })}
                    >
                      <img
                        src={sessionFileUrl(sessionId, path)}
                        alt=""
                        loading="lazy"
                        onError={() => markBroken(path)}
                      />
                      <time>{formatElapsed(atSec)}</time>
                    </button>
                  ))}
                </div>
              )}
              {videoUrl && (
                <VideoFrames
                  url={videoUrl}
                  isAlternative={shots.length > 0}
                  isChosen={videoFrame !== null}
                  onGrab={setVideoFrame}
                />
              )}
              {shots.length === 0 && !videoUrl && <p>{t('thumbnail.noScreenshots')}</p>}
              <p role="status">
                {videoFrame
                  ? t('thumbnail.videoFrameSelected')
                  : shown &&
                    t('thumbnail.selectedFrame', {
                      time: formatElapsed(shown.atSec),
                    })}
              </p>
            </>
          )}
          {tab === 'generate' && (
            <div className={styles.generate}>
              <img src={generated} alt={t('thumbnail.generatedAlt')} />
              <div>
                <h3>{t('thumbnail.background')}</h3>
                <div className={styles.inks}>
                  {PRESET_COLORS.map((preset) => (
                    <button
                      type="button"
                      key={preset}
                      title={preset}
                      aria-label={preset}
                      aria-pressed={preset === color}
                      style={{ '--ink': preset }}
                      onClick={() => setColor(preset)}
                    />
                  ))}
                  <input
                    type="color"
                    value={color}
                    title={t('thumbnail.customColor')}
                    aria-label={t('thumbnail.customColor')}
                    onChange={({ target }) => setColor(target.value)}
                  />
                </div>
                <p>{t('thumbnail.generateHint')}</p>
              </div>
            </div>
          )}
          {tab === 'upload' && <UploadTab image={upload} isSaving={isSaving} onImage={setUpload} />}
        </div>

        {Boolean(failure) && <FailureLine of={failure} otherwise="thumbnail.unreadable" />}
        <DialogFooter>
          <Button
            variant="ghost"
            className={styles.reset}
            disabled={isSaving || !thumbnailPath}
            onClick={() => void save({ source: 'default' })}
          >
            {t('thumbnail.resetDefault')}
          </Button>
          <Button variant="ghost" disabled={isSaving} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            disabled={isSaving || !cover}
            onClick={() => cover && void save(cover)}
          >
            {t(isSaving ? 'common.saving' : 'thumbnail.saveCover')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

type Distributed<T> = T extends unknown ? Omit<T, 'sessionId'> : never;

function coverRequest(
  sessionId: string,
  cover: Distributed<ChannelInput<'sessions:setThumbnail'>>,
): ChannelInput<'sessions:setThumbnail'> {
  return { sessionId, ...cover };
}

/** The recording's pictures that can be shown, and the first piece of its video. */
function useFrames(sessionId: string) {
  const [broken, setBroken] = useState<ReadonlySet<string>>(new Set());
  const { value } = useLoaded(
    sessionId,
    async () => {
      const [{ timeline }, { manifest }] = await Promise.all([
        invoke('timeline:get', { sessionId }).catch(() => ({ timeline: null })),
        invoke('video:getManifest', { sessionId }).catch(() => ({ manifest: null })),
      ]);
      return { events: timeline?.events ?? [], video: manifest?.segments[0]?.file };
    },
    nothing,
  );
  const shots = useMemo(
    () =>
      (value?.events ?? []).flatMap((event) =>
        event.kind === 'screenshot' && !broken.has(event.path) ? [event] : [],
      ),
    [value, broken],
  );
  return {
    shots,
    videoUrl: value?.video && sessionFileUrl(sessionId, `video/${value.video}`),
    markBroken: (path: string) => setBroken((known) => new Set([...known, path])),
  };
}

function VideoFrames({
  url,
  isAlternative,
  isChosen,
  onGrab,
}: {
  url: string;
  isAlternative: boolean;
  isChosen: boolean;
  onGrab: (jpegDataUrl: string) => void;
}) {
  const { t } = useTranslation();
  const video = useRef<HTMLVideoElement>(null);
  const grab = () => {
    const { current: element } = video;
    if (!element?.videoWidth) return;
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: element.videoWidth, height: element.videoHeight });
    canvas.getContext('2d')?.drawImage(element, 0, 0);
    onGrab(canvas.toDataURL('image/jpeg', 0.9));
  };
  return (
    <div className={styles.video}>
      {isAlternative && <h3>{t('thumbnail.fromVideo')}</h3>}
      <video
        ref={video}
        src={url}
        crossOrigin="anonymous"
        controls
        muted
        playsInline
        data-chosen={isChosen || undefined}
      />
      <Button variant="neutral" size="sm" onClick={grab}>
        {t('thumbnail.useVideoFrame')}
      </Button>
    </div>
  );
}

function UploadTab({
  image,
  isSaving,
  onImage,
}: {
  image: string | null;
  isSaving: boolean;
  onImage: (dataUrl: string) => void;
}) {
  const { t } = useTranslation();
  const chooser = useRef<HTMLInputElement>(null);
  const [isTooLarge, setIsTooLarge] = useState(false);
  const reader = useMemo(() => new FileReader(), []);
  useEffect(() => () => reader.abort(), [reader]);
  const read = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0];
    // So that the same file can be chosen again.
    target.value = '';
    if (!file) return;
    setIsTooLarge(file.size > MOST_IMAGE_BYTES);
    if (file.size > MOST_IMAGE_BYTES) return;
    reader.onload = () => typeof reader.result === 'string' && onImage(reader.result);
    reader.readAsDataURL(file);
  };
  return (
    <>
      {image && <img className={styles.uploaded} src={image} alt={t('thumbnail.uploadAlt')} />}
      <p>{t('thumbnail.uploadHint')}</p>
      <input ref={chooser} type="file" accept="image/png,image/jpeg" hidden onChange={read} />
      <div>
        <Button variant="neutral" disabled={isSaving} onClick={() => chooser.current?.click()}>
          <Icon name="image" />
          {t(image ? 'thumbnail.chooseDifferent' : 'thumbnail.chooseImage')}
        </Button>
      </div>
      {isTooLarge && <ErrorLine>{t('thumbnail.tooLarge')}</ErrorLine>}
    </>
  );
}
