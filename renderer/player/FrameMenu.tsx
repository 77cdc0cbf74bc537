import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useTheme } from '../data/useTheme';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../ui/DropdownMenu';
import { Icon } from '../ui/Icon';
import styles from './faceTagger.module.css';

/** Opens where the right button was pressed on the screen of a recording. */
export function FrameMenu({
  x,
  y,
  isPlaying,
  onTag,
  onTogglePlay,
  onClose,
}: {
  x: number;
  y: number;
  isPlaying: boolean;
  onTag: () => void;
  onTogglePlay: () => void;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { palette } = useTheme();
  const isTagChosen = useRef(false);
  return (
    <DropdownMenu open onOpenChange={(open) => !open && onClose()}>
      <DropdownMenuTrigger asChild>
        <span className={styles.point} style={{ left: x, top: y }} />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        className={styles.frameMenu}
        data-theme="dark"
        data-palette={palette}
        align="start"
        sideOffset={0}
        // On the whole screen nothing outside the player is to be seen.
        container={document.fullscreenElement as HTMLElement | null}
        // While it is open, it would take the focus back from the tagger.
        onCloseAutoFocus={(event) => {
          if (!isTagChosen.current) return;
          event.preventDefault();
          onTag();
        }}
      >
        <DropdownMenuItem
          onSelect={() => {
            isTagChosen.current = true;
          }}
        >
          <Icon name="user" />
          {t('review.frame.menu.tagHere')}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={onTogglePlay}>
          <Icon name={isPlaying ? 'pause' : 'play'} />
          <span className="sentence">
            {t(isPlaying ? 'review.audio.pause' : 'review.audio.play')}
          </span>
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
