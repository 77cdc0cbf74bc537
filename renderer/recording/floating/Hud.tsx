import { useEffect, useReducer, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EventPayload } from '../../../shared/events';
import { invoke, subscribe } from '../../data/bridge';
import { formatClock, withoutSign } from '../../data/format';
import { Icon } from '../../ui/Icon';
import styles from './Hud.module.css';
import { LevelMeter } from './LevelMeter';

type ControlKind = EventPayload<'recording:controlRequest'>['kind'];

interface Received {
  state: EventPayload<'recording:hudState'>;
  atMs: number;
}

const REDRAW_MS = 250;
const SOON_SEC = 60;

/** The small window above all others: a recording's time and buttons. It knows only what it is told. */
export function Hud() {
  const { t } = useTranslation();
  const [received, setReceived] = useState<Received | null>(null);
  useEffect(
    () =>
      subscribe('recording:hudState', (state) => setReceived({ state, atMs: performance.now() })),
    [],
  );
  useRedraw(REDRAW_MS);

  if (!received?.state.active) {
    return (
      <div className={styles.hud} data-theme="dark" data-idle>
        {t('hud.idle')}
      </div>
    );
  }
  const { paused, sessionId, peak = 0, autoStopSec = 0 } = received.state;
  const elapsedSec = elapsedNow(received);
  const remainingSec = Math.max(0, autoStopSec - elapsedSec);
  const autoStop = t('hud.autoStopIn', { time: formatClock(remainingSec) });
  const ask = (kind: ControlKind) => () =>
    void invoke('recording:control', { kind }).catch(() => {});

  return (
    <div className={styles.hud} data-theme="dark" data-paused={paused || undefined}>
      {sessionId && <small title={sessionId}>{sessionId.slice(0, 8)}</small>}
      <header>
        <i />
        <b className="sentence">{t(paused ? 'hud.paused' : 'hud.recording')}</b>
        <time>{formatClock(elapsedSec)}</time>
      </header>
      {autoStopSec > 0 && (
        <p title={autoStop} data-soon={remainingSec <= SOON_SEC || undefined}>
          <Icon name="timer" />
          {autoStop}
        </p>
      )}
      <LevelMeter peak={peak} muted={paused} />
      <footer>
        <button type="button" onClick={ask(paused ? 'resume' : 'pause')}>
          <Icon name={paused ? 'play' : 'pause'} className={paused ? 'icon-solid' : undefined} />
          {withoutSign(t(paused ? 'hud.resume' : 'hud.pause'))}
        </button>
        <button
          type="button"
          title={t('hud.switchSource')}
          aria-label={t('hud.switchSource')}
          onClick={ask('switchSource')}
        >
          <Icon name="swap" />
        </button>
        <button type="button" className={styles.stop} onClick={ask('stop')}>
          <Icon name="stop" className="icon-solid" />
          {withoutSign(t('hud.stop'))}
        </button>
      </footer>
    </div>
  );
}

/** Runs on between two states, and when the main window is too busy to send any. */
function elapsedNow({ state, atMs }: Received): number {
  return state.paused ? state.elapsedSec : state.elapsedSec + (performance.now() - atMs) / 1000;
}

function useRedraw(everyMs: number): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const timer = window.setInterval(redraw, everyMs);
    return () => window.clearInterval(timer);
  }, [everyMs]);
}
