import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import styles from './choices.module.css';

/** The kit's list takes no empty value. */
const EMPTY = '-';

/** One of many texts, chosen from a list. An empty value stands for no choice. */
export function Choice<Value extends string>({
  label,
  value,
  options,
  disabled,
  size = 'default',
  isWide = false,
  onChange,
}: {
  label: string;
  value: Value;
  options: (readonly [Value, string])[];
  disabled?: boolean;
  size?: 'default' | 'sm';
  isWide?: boolean;
  onChange: (value: Value) => void;
}) {
  return (
    <Select
      value={value || EMPTY}
      disabled={disabled}
      onValueChange={(next) => onChange((next === EMPTY ? '' : next) as Value)}
    >
      <SelectTrigger size={size} aria-label={label} className={isWide ? undefined : styles.list}>
        <SelectValue />
      </SelectTrigger>
      <SelectContent position="popper">
        {options.map(([option, text]) => (
          <SelectItem key={option} value={option || EMPTY}>
            {text}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
