import { type MouseEvent, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TagGestureModifier } from '../../shared/settings';
import { invoke } from '../data/bridge';
import { sessionsBus } from '../data/sessionsBus';
import { useSettings } from '../data/settings';
import { FaceTagger } from './FaceTagger';
import { FrameMenu } from './FrameMenu';
import { type FrameElement, placeOf, sizeOf, wholeFrame } from './frameElement';
import { type Circle, circleAt, headRadius, pointAt, type Size } from './taggerGeometry';
import type { MediaClock } from './useMediaClock';

/** A face that was pointed at. Each click is an object of its own, by which late answers know it. */
export interface Tagging {
  frame: FrameElement;
  size: Size;
  circle: Circle;
}

/** What the computer could read of it. */
export interface Recognised {
  name?: string;
  radius?: number;
}

const MODIFIERS = {
  shift: { key: 'Shift', isHeld: (event: MouseEvent) => event.shiftKey },
  alt: { key: 'Alt', isHeld: (event: MouseEvent) => event.altKey },
  meta: { key: 'Meta', isHeld: (event: MouseEvent) => event.metaKey },
} satisfies Record<TagGestureModifier, object>;

/**
 * Says who is seen on the screen of a recording: by a click with the chosen key held, or from the menu
 * of the right button. `picture` names what is shown; another picture ends it.
 */
export function useFaceTagging({
  sessionId,
  clock,
  picture,
  screenshotPath,
}: {
  sessionId: string;
  clock: MediaClock;
  picture: string | null;
  /** Of the picture, unless it is a video's. */
  screenshotPath: string | null;
}) {
  const { t } = useTranslation();
  const { tagGestureModifier = 'shift' } = useSettings();
  const modifier = MODIFIERS[tagGestureModifier];
  const isKeyHeld = useIsKeyHeld(modifier.key);
  const [tagging, setTagging] = useState<Tagging | null>(null);
  const [recognised, setRecognised] = useState<Recognised & { of?: Tagging }>({});
  const [menu, setMenu] = useState<{ frame: FrameElement; x: number; y: number } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what was pointed at is gone with its picture
  useEffect(() => setTagging(null), [picture]);

  const open = (frame: FrameElement, x: number, y: number) => {
    const size = sizeOf(frame);
    const place = placeOf(frame);
    const circle = size && place && circleAt(size, pointAt(place, x, y));
    if (!circle) return;
    clock.pause();
    const tagging = { frame, size, circle };
    setTagging(tagging);
    recognise({ sessionId, screenshotPath, tagging }, (found) =>
      setRecognised((known) => ({ ...(known.of === tagging && known), ...found, of: tagging })),
    );
  };
  return {
    /** For the tooltip of the picture. */
    hint: t('review.frame.tagHint', { mod: t(`review.frame.mod.${tagGestureModifier}`) }),
    isKeyHeld,
    isTagClick: modifier.isHeld,
    /** False when the click meant something else. */
    tagAt(event: MouseEvent<FrameElement>): boolean {
      if (!modifier.isHeld(event)) return false;
      open(event.currentTarget, event.clientX, event.clientY);
      return true;
    },
    openMenu(event: MouseEvent<FrameElement>) {
      event.preventDefault();
      const { currentTarget: frame, clientX: x, clientY: y } = event;
      if (sizeOf(frame)) setMenu({ frame, x, y });
    },
    /** Lie over the picture; to be placed where nothing moves or hides them. */
    layers: (
      <>
        {tagging && (
          <FaceTagger
            sessionId={sessionId}
            tagging={tagging}
            recognised={recognised.of === tagging ? recognised : {}}
            onCancel={() => setTagging(null)}
            onDone={() => {
              setTagging(null);
              sessionsBus.emit(sessionId);
            }}
          />
        )}
        {menu && (
          <FrameMenu
            x={menu.x}
            y={menu.y}
            isPlaying={clock.isPlaying}
            onTag={() => open(menu.frame, menu.x, menu.y)}
            onTogglePlay={clock.toggle}
            onClose={() => setMenu(null)}
          />
        )}
      </>
    ),
  };
}

/** Reads a name beside the face and measures the head, where the computer can do that. */
function recognise(
  {
    sessionId,
    screenshotPath,
    tagging: { frame, size, circle },
  }: { sessionId: string; screenshotPath: string | null; tagging: Tagging },
  tell: (found: Recognised) => void,
): void {
  const point = { x: circle.cx / size.width, y: circle.cy / size.height };
  const tellName = ({ name }: { name: string | null }) => name && tell({ name });
  const tellRadius = ({ box }: { box: { w: number; h: number } | null }) =>
    box && tell({ radius: headRadius(box, size) });
  const ignore = () => {};
  if (frame instanceof HTMLVideoElement) {
    const jpegBase64 = wholeFrame(frame);
    if (!jpegBase64) return;
    invoke('ocr:nameAtImage', { jpegBase64, ...point }).then(tellName, ignore);
    invoke('humans:boxAtImage', { jpegBase64, ...point }).then(tellRadius, ignore);
  } else if (screenshotPath) {
    const at = { sessionId, screenshotPath, ...point };
    invoke('ocr:nameAtPoint', at).then(tellName, ignore);
    invoke('humans:boxAtPoint', at).then(tellRadius, ignore);
  }
}

function useIsKeyHeld(wanted: string): boolean {
  const [isHeld, setIsHeld] = useState(false);
  useEffect(() => {
    const follow = ({ type, key }: KeyboardEvent) =>
      key === wanted && setIsHeld(type === 'keydown');
    const release = () => setIsHeld(false);
    window.addEventListener('keydown', follow);
    window.addEventListener('keyup', follow);
    window.addEventListener('blur', release);
    return () => {
      window.removeEventListener('keydown', follow);
      window.removeEventListener('keyup', follow);
      window.removeEventListener('blur', release);
    };
  }, [wanted]);
  return isHeld;
}
