import type { ReactNode } from 'react';
import styles from './choices.module.css';

/** A check box that needs explaining. */
export function CheckBlock({
  label,
  help,
  warning,
  checked,
  onChange,
}: {
  label: string;
  help: ReactNode;
  warning?: ReactNode;
  checked: boolean;
  onChange: (isChecked: boolean) => void;
}) {
  return (
    <label className={styles.checkBlock}>
      <input
        data-slot="checkbox"
        type="checkbox"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      />
      <b>{label}</b>
      <span>{help}</span>
      {warning && <span className={styles.warning}>{warning}</span>}
    </label>
  );
}
