import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { usePage } from '@/framework/controls/usePage';
import { useI18n } from '@/framework/text/I18nProvider';

export const SETTING_PANEL_ID = 'chat-channel-setting-panel';

const FOCUSABLE =
  'a[href], button, input, select, textarea, [tabindex], [contenteditable]:not([contenteditable="false"])';

interface SettingsDrawerProps {
  open: boolean;
  onClose(): void;
  children: ReactNode;
}

/** Lies over the conversation and keeps the focus while it is open. Its content is ready before it opens. */
export function SettingsDrawer({ open, onClose, children }: SettingsDrawerProps) {
  const { t } = useI18n();
  const drawer = useRef<HTMLDivElement>(null);
  const page = usePage(drawer, open);
  const painted = useFirstPaint();

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const element = drawer.current;
    // The body has the focus after the focused control was removed. Dialogs and menus above keep their own keys.
    const isOurs = event.target === document.body || element?.parentElement?.contains(event.target as Node);
    if (!element || !isOurs || belongsToInputMethod(event) || document.querySelector('dialog[open]')) return;
    if (event.key === 'Tab') keepFocusIn(element, event);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    onClose();
  });

  useLayoutEffect(() => {
    if (!open) return;
    drawer.current?.focus({ preventScroll: true });
    document.addEventListener('keydown', onKeyDown, true);
    return () => document.removeEventListener('keydown', onKeyDown, true);
  }, [open]);

  return (
    <>
      {open && (
        <div className="vz-chat-drawer-mask" data-testid="chat-channel-setting-mask" aria-hidden onClick={onClose} />
      )}
      <div
        ref={drawer}
        id={SETTING_PANEL_ID}
        className="vz-chat-drawer"
        role="dialog"
        aria-label={t('base.channelSetting.title')}
        aria-modal={open}
        aria-hidden={!open}
        inert={!open}
        tabIndex={-1}
        data-desktop-overlay={open || undefined}
        {...page}
      >
        <ErrorBoundary moduleName={t('base.chatPage.channelSettings')}>{(painted || open) && children}</ErrorBoundary>
      </div>
    </>
  );
}

/** False until the conversation has been painted once, which hidden settings must not hold up. */
function useFirstPaint(): boolean {
  const [painted, setPainted] = useState(false);
  useEffect(() => {
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setPainted(true));
    });
    return () => cancelAnimationFrame(frame);
  }, []);
  return painted;
}

/** The covered pages of a view stack are inert, and so are left out. */
function keepFocusIn(drawer: HTMLElement, event: KeyboardEvent): void {
  const stops = [...drawer.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) =>
      !stop.matches(':disabled, [tabindex="-1"]') &&
      !stop.closest('[inert], [aria-hidden="true"]') &&
      stop.getClientRects().length > 0,
  );
  const [leavesAt, entersAt] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  const focused = document.activeElement;
  if (entersAt && focused !== drawer && focused !== leavesAt && drawer.contains(focused)) return;
  event.preventDefault();
  (entersAt ?? drawer).focus();
}
