import { useRef } from 'react';

const DOUBLE_CLICK_MS = 220;

/**
 * For what does one thing on a click and another on two: the first of two does nothing. `forgetClick`
 * takes back one that is still waited for.
 */
export function useClicks(onOne: () => void, onTwo: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const forgetClick = () => clearTimeout(timer.current);
  return {
    forgetClick,
    clicks: {
      onClick() {
        forgetClick();
        timer.current = setTimeout(onOne, DOUBLE_CLICK_MS);
      },
      onDoubleClick() {
        forgetClick();
        onTwo();
      },
    },
  };
}
