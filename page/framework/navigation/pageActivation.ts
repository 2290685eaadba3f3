import { ZERuv } from '../app/ZERuv';

/**
 * Tells a menu's page that it has come back into view, so that it can catch up quietly: its menu was chosen, or the
 * window was uncovered. Several reasons at once make one call. Answers the removal.
 */
export function subscribePageActivation(menuId: string, onActivate: () => void, app = ZERuv): () => void {
  let live = true;
  let queued = false;
  let wasActive = app.currentMenuId === menuId;

  function trigger(): void {
    if (queued) return;
    queued = true;
    queueMicrotask(() => {
      queued = false;
      if (live && app.currentMenuId === menuId) onActivate();
    });
  }

  function onMenuChanged(event: { menuId: string | undefined }): void {
    const isActive = event.menuId === menuId;
    if (isActive && !wasActive) trigger();
    wasActive = isActive;
  }

  function onVisibilityChanged(): void {
    if (document.visibilityState === 'visible') trigger();
  }

  app.mittBus.on('vz:active-menu-changed', onMenuChanged);
  document.addEventListener('visibilitychange', onVisibilityChanged);
  return () => {
    live = false;
    app.mittBus.off('vz:active-menu-changed', onMenuChanged);
    document.removeEventListener('visibilitychange', onVisibilityChanged);
  };
}
