import { type ComponentProps, type ReactNode, useId } from 'react';
import { Input, Label } from '../ui/fields';
import words from './words.module.css';

/** A line to write on, under its name. */
export function TextField({
  label,
  onChange,
  beside,
  ...input
}: Omit<ComponentProps<typeof Input>, 'onChange'> & {
  label: ReactNode;
  onChange: (text: string) => void;
  /** Stands at the right of the line. */
  beside?: ReactNode;
}) {
  const id = useId();
  const field = <Input id={id} {...input} onChange={(event) => onChange(event.target.value)} />;
  return (
    <div className="field">
      <Label htmlFor={id}>{label}</Label>
      {beside ? (
        <div className={words.line}>
          {field}
          {beside}
        </div>
      ) : (
        field
      )}
    </div>
  );
}
