import { Select as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { Icon } from './Icon';

export function Select(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="select" {...props} />;
}

export function SelectValue(props: ComponentProps<typeof Primitive.Value>) {
  return <Primitive.Value data-slot="select-value" {...props} />;
}

export function SelectTrigger({
  size = 'default',
  children,
  ...props
}: ComponentProps<typeof Primitive.Trigger> & { size?: 'default' | 'sm' }) {
  return (
    <Primitive.Trigger data-slot="select-trigger" data-size={size} {...props}>
      {children}
      <Icon name="chevron-down" />
    </Primitive.Trigger>
  );
}

/** "item-aligned" lays the chosen item over the trigger, "popper" opens the list beside it. */
export function SelectContent({
  position = 'item-aligned',
  align = 'center',
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="select-content"
        data-position={position}
        position={position}
        align={align}
        sideOffset={4}
        collisionPadding={8}
        {...props}
      >
        <SelectScrollUpButton />
        <Primitive.Viewport>{children}</Primitive.Viewport>
        <SelectScrollDownButton />
      </Primitive.Content>
    </Primitive.Portal>
  );
}

export function SelectItem({ children, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item data-slot="select-item" {...props}>
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <Primitive.ItemIndicator data-slot="select-item-indicator">
        <Icon name="check" />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  );
}

export function SelectScrollUpButton(props: ComponentProps<typeof Primitive.ScrollUpButton>) {
  return (
    <Primitive.ScrollUpButton data-slot="select-scroll-up-button" {...props}>
      <Icon name="chevron-up" />
    </Primitive.ScrollUpButton>
  );
}

export function SelectScrollDownButton(props: ComponentProps<typeof Primitive.ScrollDownButton>) {
  return (
    <Primitive.ScrollDownButton data-slot="select-scroll-down-button" {...props}>
      <Icon name="chevron-down" />
    </Primitive.ScrollDownButton>
  );
}
