import { useEffect, useState } from 'react';
import type { SessionListItem } from '../../shared/records';
import type { SessionPageState } from './page';

export interface PlayerToggle {
  visible: boolean;
  onToggle: () => void;
}

/**
 * Whether the player is there. Meetings always have it on their page; lectures and cases begin with
 * the text, and open it from the cover.
 */
export function usePlayerPlace({
  item: { session, mic, systemAudio, screenshots },
  art: { activeTab, seekFromOverview, seekTo },
  seekSec,
  isLive,
}: {
  item: SessionListItem;
  art: SessionPageState;
  /** Where the page was opened, from a find. */
  seekSec: number | undefined;
  isLive: boolean;
}): { isVisible: boolean; toggle: PlayerToggle | null } {
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => seekTo(seekSec), [seekTo, seekSec]);
  useEffect(() => {
    if (seekFromOverview) setIsOpen(true);
  }, [seekFromOverview]);

  const hasTimeline = !isLive && mic.count + systemAudio.count + screenshots.count > 0;
  const isCollapsible = session.space !== 'business' && activeTab === 'overview';
  return {
    isVisible: hasTimeline && (isOpen || !isCollapsible),
    toggle:
      hasTimeline && isCollapsible
        ? {
            visible: isOpen,
            onToggle: () => (isOpen ? setIsOpen(false) : seekTo(0, { play: true })),
          }
        : null,
  };
}
