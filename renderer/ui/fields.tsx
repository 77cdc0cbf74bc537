import { Label as LabelPrimitive, Switch as SwitchPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';
import { Icon } from './Icon';

export function Label(props: ComponentProps<typeof LabelPrimitive.Root>) {
  return <LabelPrimitive.Root data-slot="label" {...props} />;
}

export function Input(props: ComponentProps<'input'>) {
  return <input data-slot="input" {...props} />;
}

/** What is typed narrows a list. Its label is its placeholder too. */
export function SearchInput({
  label,
  className,
  ...props
}: ComponentProps<'input'> & { label: string }) {
  return (
    <label className={cn('search-input', className)}>
      <Icon name="search" />
      <input type="search" aria-label={label} placeholder={label} {...props} />
    </label>
  );
}

export function Textarea(props: ComponentProps<'textarea'>) {
  return <textarea data-slot="textarea" {...props} />;
}

export function Checkbox(props: ComponentProps<'input'>) {
  return <input data-slot="checkbox" type="checkbox" {...props} />;
}

/** A check box, or with `type="radio"` one of several, with its text. */
export function CheckRow({ className, children, ...props }: ComponentProps<'input'>) {
  return (
    <label className={cn('check-row', className)}>
      <input data-slot="checkbox" type="checkbox" {...props} />
      {children}
    </label>
  );
}

export function Switch({
  size = 'default',
  ...props
}: ComponentProps<typeof SwitchPrimitive.Root> & { size?: 'default' | 'sm' }) {
  return (
    <SwitchPrimitive.Root data-slot="switch" data-size={size} {...props}>
      <SwitchPrimitive.Thumb data-slot="switch-thumb" />
    </SwitchPrimitive.Root>
  );
}
