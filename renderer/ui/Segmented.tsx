import type { ComponentProps } from 'react';
import { Icon } from './Icon';
import type { IconName } from './icons';

/** One of two to four short texts, each with an icon if it helps. */
export function Segmented<Value extends string>({
  label,
  value,
  options,
  onChange,
  ...props
}: {
  label: string;
  value: Value;
  options: (readonly [Value, string, IconName?])[];
  onChange: (value: Value) => void;
} & Pick<ComponentProps<'fieldset'>, 'disabled' | 'title'>) {
  return (
    <fieldset className="segmented segmented-words" aria-label={label} {...props}>
      {options.map(([option, text, icon]) => (
        <button
          type="button"
          key={option}
          aria-pressed={value === option}
          onClick={() => onChange(option)}
        >
          {icon && <Icon name={icon} />}
          {text}
        </button>
      ))}
    </fieldset>
  );
}
