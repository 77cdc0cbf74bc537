import { Tooltip as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';

export function TooltipProvider({
  delayDuration = 0,
  ...props
}: ComponentProps<typeof Primitive.Provider>) {
  return (
    <Primitive.Provider data-slot="tooltip-provider" delayDuration={delayDuration} {...props} />
  );
}

export function Tooltip(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="tooltip" {...props} />;
}

export function TooltipTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="tooltip-trigger" {...props} />;
}

export function TooltipContent({
  sideOffset = 0,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="tooltip-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        {...props}
      >
        {children}
        <Primitive.Arrow className="tooltip-arrow" width={9} height={5} />
      </Primitive.Content>
    </Primitive.Portal>
  );
}
