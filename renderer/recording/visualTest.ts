export const VRT_FROZEN_NOW_ISO = '2025-06-02T09:30:00.000Z';

/** Makes two pictures of the same window equal: time stands still and nothing moves. */
export function installVrtMode(): void {
  freezeClock();
  killMotion();
}

/** Timers keep their pace; only what reads the clock stands still. */
export function freezeClock(): void {
  const frozenMs = Date.parse(VRT_FROZEN_NOW_ISO);
  // A proxy, so that every date made is an ordinary one to `instanceof` and to the date methods.
  globalThis.Date = new Proxy(Date, {
    construct: (RealDate, args) => Reflect.construct(RealDate, args.length ? args : [frozenMs]),
    apply: (RealDate) => new RealDate(frozenMs).toString(),
    get: (RealDate, key) => (key === 'now' ? () => frozenMs : Reflect.get(RealDate, key)),
  });
}

export function killMotion(): void {
  const style = document.createElement('style');
  style.dataset.vrt = '';
  style.textContent = `*, *::before, *::after {
    animation-duration: 0s !important;
    animation-delay: 0s !important;
    transition-duration: 0s !important;
    transition-delay: 0s !important;
    scroll-behavior: auto !important;
    caret-color: transparent !important;
  }`;
  (document.head ?? document.documentElement).append(style);
}
