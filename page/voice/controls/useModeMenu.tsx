/*
 * Builds the mode menu for a voice button and hands back the menu to render, the props that the
 * button must carry, and a way to close it. One state says both whether the menu is open and what
 * opened it, pointer or key; hovering, the arrow keys, Escape, blur and a choice all work through
 * it. The floating library places the menu against the button, and the chosen mode goes to the
 * view model.
 */
import {
  autoUpdate,
  flip,
  offset,
  safePolygon,
  shift,
  useFloating,
  useHover,
  useInteractions,
} from '@floating-ui/react';
import { Mic, PencilLine } from 'lucide-react';
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react';
import { createPortal } from 'react-dom';
import { floatingHost } from '@/framework/controls/dialogStack';
import { focusAfterKey } from '@/framework/controls/focusAfterKey';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { MenuItem } from '@/framework/controls/Menu';
import { Tooltip } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import type { VoiceMode } from '../clients/utterance';
import { getVoiceOs, voiceShortcutLabel } from '../settings/voiceShortcuts';
import type { VoiceControlVM } from './VoiceControlVM';

/**
 * In pixels: 4 between button and menu and, doubled, 8 kept free at the viewport's edge.
 */
const GAP = 4;
const HOVER_DELAY_MS = 150;

/**
 * The choice between dictating and editing. The pointer opens it without taking the focus, so that the field's
 * selection stays in view; the arrow keys open it with the focus inside.
 */
export function useModeMenu(vm: VoiceControlVM, button: HTMLElement | null, isOffered: boolean) {
  const { t } = useI18n();
  const [openedBy, setOpenedBy] = useState<'pointer' | 'key'>();
  // Reset during rendering, so the menu doesn't reappear by itself once it is offered again.
  if (openedBy && !isOffered) setOpenedBy(undefined);
  const isOpen = openedBy !== undefined;

  const { refs, floatingStyles, context, isPositioned } = useFloating({
    open: isOpen,
    // A hover over a menu opened by key leaves it marked as "key".
    onOpenChange: (open) => (open ? setOpenedBy((by) => by ?? 'pointer') : close()),
    elements: { reference: button },
    placement: 'top-end',
    strategy: 'fixed',
    middleware: [offset(GAP), flip(), shift({ padding: 2 * GAP })],
    whileElementsMounted: autoUpdate,
  });
  const hover = useHover(context, { enabled: isOffered, restMs: HOVER_DELAY_MS, handleClose: safePolygon() });
  const { getReferenceProps, getFloatingProps } = useInteractions([hover]);

  useEffect(() => {
    // Waits for the position, since focusing an unplaced element can scroll the page. An arrow key
    // on a menu opened by hover also ends up here, as "pointer" turns into "key".
    if (openedBy === 'key' && isPositioned) refs.floating.current?.querySelector('button')?.focus();
  }, [openedBy, isPositioned, refs]);

  // Heard first and wherever the focus is, or Escape would close the form around the field and drop its text.
  const closeOnEscape = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.key !== 'Escape' || belongsToInputMethod(event)) return;
    event.preventDefault();
    event.stopPropagation();
    close();
  });
  useEffect(() => {
    if (!isOpen) return;
    window.addEventListener('keydown', closeOnEscape, true);
    return () => window.removeEventListener('keydown', closeOnEscape, true);
  }, [isOpen]);

  function close() {
    // Must come before the state change: removing the focused item would drop the focus to the
    // page's body. A focus that stayed in the field isn't touched.
    if (refs.floating.current?.contains(document.activeElement)) button?.focus();
    setOpenedBy(undefined);
  }

  function openByKey(event: KeyboardEvent) {
    if (!isOffered || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return;
    event.preventDefault();
    setOpenedBy('key');
  }

  function onMenuKey(event: KeyboardEvent<HTMLElement>) {
    // The default isn't prevented, so the browser tabs onward from the button that has just
    // regained the focus.
    if (event.key === 'Tab') return close();
    const next = focusAfterKey(event.currentTarget, event);
    if (!next) return;
    event.preventDefault();
    event.stopPropagation();
    next.focus();
  }

  function choose(mode: VoiceMode) {
    // Closed first, so the focus has left the menu before the view model acts.
    close();
    vm.choose(mode);
  }

  const canEdit = isOpen && vm.canEdit;
  const menu =
    isOpen &&
    createPortal(
      <div
        ref={refs.setFloating}
        className="vz-voice-menu"
        style={floatingStyles}
        role="menu"
        aria-label={t('base.voiceInput.title.input')}
        {...getFloatingProps({
          onKeyDown: onMenuKey,
          // Keeps a press from moving the focus out of the field; the click still arrives.
          onMouseDown: (event) => event.preventDefault(),
          // Moving between items keeps the menu open. Otherwise the focus has already gone
          // elsewhere, so it isn't sent back to the button.
          onBlur: ({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || setOpenedBy(undefined),
        })}
      >
        <MenuItem
          icon={<Mic />}
          aria-label={t('base.voiceInput.mode.input')}
          trailing={vm.shortcut !== 'disabled' && voiceShortcutLabel(vm.shortcut, getVoiceOs())}
          onClick={() => choose('append_only')}
        >
          {t('base.voiceInput.mode.input')}
        </MenuItem>
        <Tooltip placement="left" content={!canEdit && t('base.voiceInput.error.emptyCannotEdit')}>
          <MenuItem icon={<PencilLine />} disabled={!canEdit} onClick={() => choose('edit_only')}>
            {t('base.voiceInput.mode.edit')}
          </MenuItem>
        </Tooltip>
      </div>,
      floatingHost(),
    );

  const popup = isOffered ? ({ 'aria-haspopup': 'menu', 'aria-expanded': isOpen } as const) : undefined;
  return { menu, close, buttonProps: { ...popup, ...getReferenceProps({ onKeyDown: openByKey }) } };
}
