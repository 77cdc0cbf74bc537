import { useLayoutEffect } from 'react';

/** Lets what lies behind the window shine through, for as long as the component is there. */
export function useTransparentPage(): void {
  useLayoutEffect(() => {
    const { documentElement: root, body } = document;
    const before = [root.style.background, body.style.background] as const;
    const grounds = [...body.classList].filter((name) => name.startsWith('bg-'));
    root.style.background = 'transparent';
    body.style.background = 'transparent';
    body.classList.remove(...grounds);
    return () => {
      [root.style.background, body.style.background] = before;
      body.classList.add(...grounds);
    };
  }, []);
}
