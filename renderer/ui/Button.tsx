import { Slot } from 'radix-ui';
import {
  type ComponentProps,
  type FocusEvent,
  type MouseEvent,
  type ReactNode,
  useState,
} from 'react';
import { cn } from './cn';
import { Icon } from './Icon';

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
 * With `asChild` its one child becomes the button, for instance a link. Disabled while it has the focus,
 * as by what a press began, it keeps that until it is left: the keyboard would lose its place.
 */
export function Button({
  variant = 'default',
  size = 'default',
  asChild = false,
  className,
  disabled = false,
  ...props
}: ButtonLook & { asChild?: boolean } & ComponentProps<'button'>) {
  const [hasFocus, setHasFocus] = useState(false);
  const look = {
    'data-slot': 'button',
    'data-variant': variant,
    'data-size': size,
    className: buttonVariants({ variant, size, className }),
  };
  const held = disabled &&
    hasFocus && {
      'aria-disabled': true,
      onClick: (event: MouseEvent) => event.preventDefault(), // it may submit a form
    };
  if (asChild) return <Slot.Root {...look} {...props} {...held} />;
  return (
    <button
      type="button"
      disabled={disabled && !held}
      {...look}
      {...props}
      {...held}
      onFocus={(event: FocusEvent<HTMLButtonElement>) => {
        setHasFocus(true);
        props.onFocus?.(event);
      }}
      onBlur={(event: FocusEvent<HTMLButtonElement>) => {
        setHasFocus(false);
        props.onBlur?.(event);
      }}
    />
  );
}

/** Sends the form that it stands in. Enter sends it too, so the form looks at `canSubmit` itself. */
export function SubmitButton({
  canSubmit,
  isBusy,
  children,
}: {
  canSubmit: boolean;
  isBusy: boolean;
  children: ReactNode;
}) {
  return (
    <Button type="submit" variant="primary" aria-disabled={!canSubmit} aria-busy={isBusy}>
      {isBusy && <Icon name="refresh" className="icon-spin" />}
      {children}
    </Button>
  );
}
