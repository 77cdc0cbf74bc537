import { DropdownMenu as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { Icon } from './Icon';

export function DropdownMenu(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="dropdown-menu" {...props} />;
}

export function DropdownMenuTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="dropdown-menu-trigger" {...props} />;
}

/** Opens above the whole window, unless it names a `container`. */
export function DropdownMenuContent({
  sideOffset = 4,
  container,
  ...props
}: ComponentProps<typeof Primitive.Content> & { container?: HTMLElement | null }) {
  return (
    <Primitive.Portal container={container}>
      <Primitive.Content
        data-slot="dropdown-menu-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        {...props}
      />
    </Primitive.Portal>
  );
}

/** `inset` lines its text up with the items that carry an icon. */
export function DropdownMenuItem({
  inset,
  variant = 'default',
  ...props
}: ComponentProps<typeof Primitive.Item> & {
  inset?: boolean;
  variant?: 'default' | 'destructive';
}) {
  return (
    <Primitive.Item
      data-slot="dropdown-menu-item"
      data-inset={inset || undefined}
      data-variant={variant}
      {...props}
    />
  );
}

/** The menu stays open when it is ticked. */
export function DropdownMenuCheckItem({
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  return (
    <Primitive.CheckboxItem
      data-slot="dropdown-menu-item"
      onSelect={(event) => event.preventDefault()}
      {...props}
    >
      {children}
      <Primitive.ItemIndicator asChild>
        <span>
          <Icon name="check" />
        </span>
      </Primitive.ItemIndicator>
    </Primitive.CheckboxItem>
  );
}

export function DropdownMenuLabel({
  inset,
  ...props
}: ComponentProps<typeof Primitive.Label> & { inset?: boolean }) {
  return (
    <Primitive.Label data-slot="dropdown-menu-label" data-inset={inset || undefined} {...props} />
  );
}

/** A list that opens beside its item. `value` is what is chosen in it now. */
export function DropdownMenuChoice({
  label,
  value,
  options,
  disabled,
  onChange,
}: {
  label: string;
  value: string;
  options: readonly (readonly [value: string, text: string])[];
  disabled?: boolean;
  onChange: (value: string) => void;
}) {
  return (
    <Primitive.Sub>
      <Primitive.SubTrigger data-slot="dropdown-menu-item" data-inset disabled={disabled}>
        {label}
        <small>{options.find(([option]) => option === value)?.[1]}</small>
        <Icon name="chevron-right" />
      </Primitive.SubTrigger>
      <Primitive.Portal>
        <Primitive.SubContent data-slot="dropdown-menu-content" collisionPadding={8}>
          <Primitive.RadioGroup value={value} onValueChange={onChange}>
            {options.map(([option, text]) => (
              <Primitive.RadioItem key={option} value={option} data-slot="dropdown-menu-item">
                {text}
                <Primitive.ItemIndicator asChild>
                  <span>
                    <Icon name="check" />
                  </span>
                </Primitive.ItemIndicator>
              </Primitive.RadioItem>
            ))}
          </Primitive.RadioGroup>
        </Primitive.SubContent>
      </Primitive.Portal>
    </Primitive.Sub>
  );
}

export function DropdownMenuSeparator(props: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator data-slot="dropdown-menu-separator" {...props} />;
}
