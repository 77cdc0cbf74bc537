import { useTranslation } from 'react-i18next';
import { formatRoughEta } from '../data/jobEstimates';
import { Progress } from '../ui/messages';
import styles from './EtaBar.module.css';

export interface Eta {
  /** From 0 to 1. */
  pct: number;
  estimateMs: number;
  confident: boolean;
}

/** How far a running job is; the text below is the whole job's time, not what is left of it. */
export function EtaBar({ eta }: { eta: Eta | null }) {
  const { t } = useTranslation();
  if (!eta) return null;
  const duration = formatRoughEta(eta.estimateMs, t);
  return (
    <div className={styles.eta} role="status">
      <Progress part={eta.pct} label={duration} />
      {eta.confident && <p>{duration}</p>}
    </div>
  );
}
