import { Dialog as Primitive } from 'radix-ui';
import { type ComponentProps, type RefObject, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from './Button';
import { isFocusLost, rescueFocus } from './focus';
import { Icon } from './Icon';

/**
 * A modal dialog whose open state belongs to the caller. Escape, a press outside and the close control
 * only ask: `onOpenChange(false)`. A busy caller keeps it open by not listening.
 */
export function Dialog(
  props: ComponentProps<typeof Primitive.Root> & {
    open: boolean;
    onOpenChange: (open: boolean) => void;
  },
) {
  return <Primitive.Root {...props} />;
}

/**
 * Holds a `DialogTitle` (visually hidden if need be), which gives the dialog its name. Once something is
 * written in it, a press beside it doesn't ask to close it any more.
 */
export function DialogContent({
  showCloseButton = true,
  onOpenAutoFocus,
  onInput,
  onInteractOutside,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content> & { showCloseButton?: boolean }) {
  const { t } = useTranslation();
  const opener = useRef<Element | null>(null);
  const written = useRef<Element | null>(null);
  return (
    <Primitive.Portal>
      <Primitive.Overlay
        className="dialog-overlay"
        onMouseDown={(event) => {
          // Who presses beside a text that stays open writes on.
          if (event.target === event.currentTarget) event.preventDefault();
        }}
      >
        <Primitive.Content
          data-slot="dialog-content"
          onOpenAutoFocus={onOpenAutoFocus}
          onCloseAutoFocus={(event) => {
            // The primitive would look for a trigger, which dialogs opened by state don't have.
            event.preventDefault();
            const former = formerOpeners.get(event.target!);
            const next = isNowhere(opener.current) && former ? former : opener.current;
            const active = document.activeElement;
            if (!isFocusLost() && !isNowhere(active)) {
              // Somebody has already moved it on: perhaps a dialog that took this one's place.
              const other = active?.closest('[role=dialog]');
              if (other && next) formerOpeners.set(other, next);
              return;
            }
            if (next instanceof HTMLElement) next.focus();
            // The opener may be gone, or may have gone with the dialog.
            rescueFocus();
          }}
          onInput={(event) => {
            const field = event.target as Element;
            // What is searched for is soon typed again.
            if (!field.matches('[type=search]')) written.current = field;
            onInput?.(event);
          }}
          onInteractOutside={(event) => {
            // The field may have gone since, with what it was for.
            if (written.current?.isConnected) event.preventDefault();
            onInteractOutside?.(event);
          }}
          {...props}
        >
          <RememberOpener opener={opener} />
          {children}
          {showCloseButton && (
            <Primitive.Close asChild>
              <Button
                variant="ghost"
                size="icon-sm"
                className="dialog-close"
                title={t('common.close')}
                aria-label={t('common.close')}
              >
                <Icon name="x" />
              </Button>
            </Primitive.Close>
          )}
        </Primitive.Content>
      </Primitive.Overlay>
    </Primitive.Portal>
  );
}

/** By dialogs that took another one's place, and so found the focus nowhere: what opened that one. */
const formerOpeners = new WeakMap<EventTarget, Element>();

/** A dialog takes the focus itself when the control that had it goes. */
function isNowhere(active: Element | null): boolean {
  return !active || active.matches('body, [role=dialog]');
}

/** Looks when the dialog is first drawn: a menu that it was chosen from is gone right after. */
function RememberOpener({ opener }: { opener: RefObject<Element | null> }) {
  useState(() => {
    const active = document.activeElement;
    const menuButton = active?.closest('[role=menu]')?.getAttribute('aria-labelledby');
    opener.current = menuButton ? document.getElementById(menuButton) : active;
  });
  return null;
}

export function DialogHeader(props: ComponentProps<'div'>) {
  return <div data-slot="dialog-header" {...props} />;
}

export function DialogTitle(props: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title data-slot="dialog-title" {...props} />;
}

export function DialogDescription(props: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description data-slot="dialog-description" {...props} />;
}

export function DialogFooter({
  showCloseButton = false,
  children,
  ...props
}: ComponentProps<'div'> & { showCloseButton?: boolean }) {
  return (
    <div data-slot="dialog-footer" {...props}>
      {children}
      {showCloseButton && (
        <Primitive.Close asChild>
          <Button variant="outline">Close</Button>
        </Primitive.Close>
      )}
    </div>
  );
}
