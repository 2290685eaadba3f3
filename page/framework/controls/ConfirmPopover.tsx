/*
 * Asks one question in a flyout anchored to a button that the caller draws. The caller's render
 * function gets a ref and a click handler: the click sets the local `open` state, and the ref
 * tells the flyout which button it belongs to. Cancelling only clears that state, while confirming
 * clears it and then calls `onConfirm`.
 */
import { type ReactNode, type RefObject, useRef, useState } from 'react';
import { useI18n } from '../text/I18nProvider';
import { NavFlyout } from './NavFlyout';
import { VZButton } from './VZButton';
import './ConfirmPopover.css';

interface ConfirmPopoverProps {
  title: string;
  /** What the title leaves open. */
  content?: string;
  okText?: string;
  cancelText?: string;
  danger?: boolean;
  onConfirm(): void;
  /** Draws the button that asks; spread the argument on it. */
  children(trigger: { ref: RefObject<HTMLButtonElement | null>; onClick(): void }): ReactNode;
}

/** A short question beside the button that raised it, for a deed too small for a dialog. */
export function ConfirmPopover({
  title,
  content,
  okText,
  cancelText,
  danger,
  onConfirm,
  children,
}: ConfirmPopoverProps) {
  const { t } = useI18n();
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);

  // Closing comes first, so the popover goes even if `onConfirm` throws. A promise that it returns
  // isn't awaited.
  function confirm() {
    setOpen(false);
    onConfirm();
  }

  return (
    <>
      {children({ ref: trigger, onClick: () => setOpen(true) })}
      <NavFlyout
        open={open}
        onOpenChange={setOpen}
        triggerRef={trigger}
        placement="top-start"
        role="alertdialog"
        ariaLabel={title}
        className="vz-confirm-popover"
      >
        {content ? <b>{title}</b> : <p>{title}</p>}
        {content && <p>{content}</p>}
        <div className="vz-confirm-popover__actions">
          <VZButton size="sm" onClick={() => setOpen(false)}>
            {cancelText ?? t('base.common.cancel')}
          </VZButton>
          <VZButton size="sm" variant={danger ? 'danger' : 'primary'} onClick={confirm}>
            {okText ?? t('base.common.ok')}
          </VZButton>
        </div>
      </NavFlyout>
    </>
  );
}
