/*
 * Ties a `ForwardSurfaceSession` to the component's life and feeds it the picker's state, locale
 * and theme after each render.
 */
import { useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PickerState } from '../pickerState';
import { ForwardSurfaceSession } from './ForwardSurfaceSession';
import type { ForwardSurfacePort } from './surfacePort';

/** Draws nothing: it hands every state of the picker to the port. */
export function RemoteForwardSurface({ port, state }: { port: ForwardSurfacePort; state: PickerState }) {
  const { locale } = useI18n();
  const theme = useSyncExternalStore(watchTheme, readTheme);
  const session = useRef<ForwardSurfaceSession>(null);

  // Stands before the updating effect because effects run in order, and the session must exist for
  // the first update. A new port disposes the old session first.
  useLayoutEffect(() => {
    const opened = new ForwardSurfaceSession(port);
    session.current = opened;
    return () => opened.dispose();
  }, [port]);

  // Has no dependency list on purpose: it runs after every render, and the session itself drops
  // repeated models.
  useLayoutEffect(() => session.current?.update(state, { locale, theme }));
  return null;
}

/**
 * Either mark is enough for dark. `watchTheme` observes the same two attributes, so both functions
 * must change together.
 */
function readTheme(): 'light' | 'dark' {
  const isDark =
    document.documentElement.dataset.theme === 'dark' || document.body.getAttribute('theme-mode') === 'dark';
  return isDark ? 'dark' : 'light';
}

function watchTheme(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.documentElement, { attributeFilter: ['data-theme'] });
  observer.observe(document.body, { attributeFilter: ['theme-mode'] });
  return () => observer.disconnect();
}
