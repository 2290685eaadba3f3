import { createElement, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { floatingHost, onFloatingHostChange } from './dialogStack';
import { createOverlay } from './overlays';
import { ToastCard, type ToastOptions } from './ToastCard';
import type { Tone } from './ToneIcon';

export interface ToastHandle {
  close(): void;
}

interface ShownToast extends ToastHandle {
  tone: Tone;
  content: ReactNode;
  description: ReactNode;
}

const MAX_SHOWN = 5;
const shown = new Set<ShownToast>();
let region: HTMLElement | undefined;

const showing =
  (tone: Tone) =>
  (content: ReactNode, options: ToastOptions = {}) =>
    show(tone, content, options);

/** Short notices at the top of the window: `toast.success(text, { duration: 3 })`. They need no host in the tree. */
export const toast = {
  success: showing('success'),
  info: showing('info'),
  warning: showing('warning'),
  error: showing('error'),
};

function show(tone: Tone, content: ReactNode, options: ToastOptions): ToastHandle {
  const overlay = createOverlay();
  const entry: ShownToast = {
    tone,
    content,
    description: options.description,
    close() {
      shown.delete(entry);
      overlay.close();
    },
  };
  makeRoomFor(entry);
  shown.add(entry);
  const card = createElement(ToastCard, { ...options, tone, content, onClose: entry.close });
  overlay.show(createPortal(card, toastRegion()));
  return { close: entry.close };
}

/** Failures stay until they are closed, so a repeated one replaces its twin, and the oldest yields to the newest. */
function makeRoomFor(next: ShownToast): void {
  for (const old of shown) {
    if (old.tone === next.tone && old.content === next.content && old.description === next.description) old.close();
  }
  const [oldest] = shown;
  if (shown.size >= MAX_SHOWN) oldest?.close();
}

function toastRegion(): HTMLElement {
  if (!region) {
    region = document.createElement('div');
    region.className = 'vz-toasts';
    region.setAttribute('aria-live', 'polite');
    onFloatingHostChange(followFloatingHost);
  }
  followFloatingHost();
  return region;
}

function followFloatingHost(): void {
  const host = floatingHost();
  if (!region || region.parentNode === host) return;
  // Unlike append, moveBefore does not play the toasts' entrance again.
  if (region.isConnected && host.moveBefore) host.moveBefore(region, null);
  else host.append(region);
}
