import { Slot } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

export type ButtonVariant =
  'default' | 'primary' | 'secondary' | 'neutral' | 'outline' | 'ghost' | 'danger';
export type ButtonSize = 'default' | 'sm' | 'xs' | 'icon-sm' | 'icon-xs';

interface ButtonLook {
  variant?: ButtonVariant;
  size?: ButtonSize;
  className?: string;
}

/** The classes of a button, for an element that only has to look like one. */
export function buttonVariants({
  variant = 'default',
  size = 'default',
  className,
}: ButtonLook = {}) {
  return cn('button', `button-${variant}`, size !== 'default' && `button-${size}`, className);
}

/**
 * With `asChild` its one child becomes the button, for instance a link. While `isBusy` with what a press
 * began it takes no other, and keeps the focus, which a disabled button would lose.
 */
export function Button({
  variant = 'default',
  size = 'default',
  asChild = false,
  isBusy = false,
  className,
  ...props
}: ButtonLook & { asChild?: boolean; isBusy?: boolean } & ComponentProps<'button'>) {
  const look = {
    'data-slot': 'button',
    'data-variant': variant,
    'data-size': size,
    className: buttonVariants({ variant, size, className }),
  };
  const held = isBusy && { 'aria-disabled': true, onClick: undefined };
  if (asChild) return <Slot.Root {...look} {...props} {...held} />;
  return <button type="button" {...look} {...props} {...held} />;
}
