import { createElement, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { floatingHost, onFloatingHostChange } from './dialogStack';
import { createOverlay } from './overlays';
import { ToastCard, type ToastOptions } from './ToastCard';
import type { Tone } from './ToneIcon';

export interface ToastHandle {
  close(): void;
}

interface ShownToast {
  tone: Tone;
  content: ReactNode;
  description: ReactNode;
  /** Twins share one card, which stays for as long as one of them wants it. */
  holders: Set<ToastHandle>;
  remove(): void;
}

const MAX_SHOWN = 5;
const shown = new Set<ShownToast>();
let region: HTMLElement | undefined;

/** The notices at the top of the window. Features show theirs by `toast`, and what went wrong by `beginDeed`. */
export const toastStack = {
  show(tone: Tone, content: ReactNode, options: ToastOptions = {}): ToastHandle {
    const overlay = createOverlay();
    const { description } = options;
    // Whatever is told to stay or can be acted on may hold the only way to something, and no other notice is its twin.
    const twin =
      options.duration === 0 || options.action
        ? undefined
        : [...shown].find((old) => old.tone === tone && old.content === content && old.description === description);
    const holders = twin?.holders ?? new Set();
    const entry: ShownToast = {
      tone,
      content,
      description,
      holders,
      remove() {
        shown.delete(entry);
        overlay.close();
      },
    };
    // Failures stay until they are closed, so a repeated one replaces its twin, and the oldest yields to the newest.
    twin?.remove();
    const [oldest] = shown;
    if (shown.size >= MAX_SHOWN) oldest?.remove();
    shown.add(entry);

    const onClose = () => {
      holders.clear();
      entry.remove();
    };
    overlay.show(createPortal(createElement(ToastCard, { ...options, tone, content, onClose }), toastRegion()));

    const handle: ToastHandle = {
      close() {
        if (!holders.delete(handle) || holders.size > 0) return;
        for (const card of shown) if (card.holders === holders) card.remove();
      },
    };
    holders.add(handle);
    return handle;
  },
};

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
