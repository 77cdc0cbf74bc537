import { type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Resizer } from './Resizer';
import styles from './Sidebar.module.css';
import {
  clampBottomFrac,
  MAX_FRAC,
  MIN_FRAC,
  readBottomFrac,
  writeBottomFrac,
} from './sidebarLayout';

const KEY_STEP = 0.05;

/** Navigation above, sessions below, and a line between them that can be moved. */
export function SidebarPanes({ top, bottom }: { top: ReactNode; bottom: ReactNode }) {
  const { t } = useTranslation();
  const area = useRef<HTMLDivElement>(null);
  const [bottomFrac, setBottomFrac] = useState(readBottomFrac);

  const fracAt = ({ clientY }: PointerEvent) => {
    const { bottom = 0, height = 1 } = area.current?.getBoundingClientRect() ?? {};
    return clampBottomFrac((bottom - clientY) / height);
  };
  const keep = (frac: number) => {
    setBottomFrac(frac);
    writeBottomFrac(frac);
  };

  return (
    <div
      className={styles.panes}
      ref={area}
      style={{ '--top': (1 - bottomFrac).toFixed(3), '--bottom': bottomFrac.toFixed(3) }}
    >
      {top}
      <Resizer
        orientation="horizontal"
        label={t('sidebar.resizePanes')}
        value={Math.round((1 - bottomFrac) * 100)}
        min={Math.round((1 - MAX_FRAC) * 100)}
        max={Math.round((1 - MIN_FRAC) * 100)}
        onMove={(event) => setBottomFrac(fracAt(event))}
        onEnd={(event) => keep(fracAt(event))}
        onStep={(direction) => keep(clampBottomFrac(bottomFrac - direction * KEY_STEP))}
      />
      {bottom}
    </div>
  );
}
