import type { ComponentProps } from 'react';

/** One of two to four short texts. */
export function Segmented<Value extends string>({
  label,
  value,
  options,
  onChange,
  ...props
}: {
  label: string;
  value: Value;
  options: (readonly [Value, string])[];
  onChange: (value: Value) => void;
} & Pick<ComponentProps<'fieldset'>, 'disabled' | 'title'>) {
  return (
    <fieldset className="segmented segmented-words" aria-label={label} {...props}>
      {options.map(([option, text]) => (
        <button
          type="button"
          key={option}
          aria-pressed={value === option}
          onClick={() => onChange(option)}
        >
          {text}
        </button>
      ))}
    </fieldset>
  );
}
