import type { ToShell } from './wire';

interface NavigateEvent {
  destination: { url: string };
  sourceElement?: Element | null;
}

/** Makes a browser's window behave as an application's. Returns the way to report a wish for a new window. */
export function installWindowRules(
  post: (message: ToShell) => void,
  { ownOrigin, developerTools }: { ownOrigin: string; developerTools: boolean },
  openTextMenu: (event: MouseEvent) => void,
) {
  let hasGesture = false;
  for (const type of ['click', 'auxclick', 'keydown']) {
    window.addEventListener(type, ({ isTrusted }) => (hasGesture ||= isTrusted), true);
  }

  /** A foreign page gets one for each click or key. The own page may first have to ask its service for the address. */
  function requestWindow(address: string): void {
    if (location.origin !== ownOrigin && !(hasGesture && navigator.userActivation.isActive)) return;
    hasGesture = false;
    post({ kind: 'newWindow', address: (address && URL.parse(address, document.baseURI)?.href) || 'about:blank' });
  }

  /** This script is the first to listen, so for each event its listener goes to the end of the line anew. */
  function afterPage<Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void) {
    const lineUp = () => {
      window.removeEventListener(type, listener);
      window.addEventListener(type, listener);
    };
    window.addEventListener(type, lineUp, true);
  }

  function catchLinkToNewWindow(event: MouseEvent): void {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || link.hasAttribute('download') || event.defaultPrevented || event.button > 1) return;
    if (link.target !== '_blank' && event.button === 0 && !event.ctrlKey && !event.shiftKey) return;
    event.preventDefault();
    requestWindow(link.href);
  }
  afterPage('click', catchLinkToNewWindow);
  afterPage('auxclick', catchLinkToNewWindow);

  const { navigation } = window as unknown as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const {
      destination: { url },
      sourceElement,
    } = event as unknown as NavigateEvent;
    const isForeignFile =
      /^https?:/.test(url) && new URL(url).origin !== ownOrigin && sourceElement?.hasAttribute('download');
    if (isForeignFile && location.origin === ownOrigin) {
      // The browser ignores "download" on a link to another origin, and would show the file in place of the page.
      event.preventDefault();
      post({ kind: 'download', address: url });
    } else if (!/^(https?|blob|data|about):/.test(url)) {
      // For a scheme of another program it would block the window with a question of its own.
      event.preventDefault();
      requestWindow(url);
    }
  });

  // Tabs, history, printing, saving, searching, zooming and the like.
  afterPage('keydown', (event) => {
    const key = event.key.toLowerCase();
    const opensDeveloperTools = key === 'f12' || (event.ctrlKey && event.shiftKey && /^[ijc]$/.test(key));
    const isBrowserKey =
      /^f[13567]$/.test(key) ||
      (event.ctrlKey && !event.altKey && /^[dfghjnoprstu0=+-]$/.test(key)) ||
      (event.ctrlKey && event.shiftKey && /^([bm]|delete)$/.test(key)) ||
      (event.altKey && /^(arrowleft|arrowright|home)$/.test(key));
    if (opensDeveloperTools ? !developerTools : isBrowserKey) event.preventDefault();
  });

  // A wheel listener that may cancel makes all scrolling wait for the page, so it is there only while Ctrl is held.
  const keepZoom = (event: WheelEvent) => event.ctrlKey && event.preventDefault();
  function watchWheel({ ctrlKey }: KeyboardEvent | PointerEvent): void {
    if (ctrlKey) window.addEventListener('wheel', keepZoom, { passive: false });
    else window.removeEventListener('wheel', keepZoom);
  }
  for (const type of ['keydown', 'keyup', 'pointermove'] as const) window.addEventListener(type, watchWheel, true);

  // A developer keeps the browser's own menu, for its way to inspect an element.
  afterPage('contextmenu', (event) => {
    if (developerTools || event.defaultPrevented) return;
    event.preventDefault();
    openTextMenu(event);
  });

  // A file that is dropped where the page takes none would be opened in its place.
  for (const type of ['dragenter', 'dragover', 'drop'] as const) {
    afterPage(type, (event) => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
      if (event.target instanceof HTMLInputElement && event.target.type === 'file') return;
      event.preventDefault();
    });
  }

  let frameWatch: number | undefined;
  function reportState(): void {
    post({ kind: 'windowState', focused: document.hasFocus() });
    // While a frame inside the page has the focus, this document hears nothing of it.
    clearTimeout(frameWatch);
    if (document.activeElement instanceof HTMLIFrameElement) frameWatch = window.setTimeout(reportState, 1000);
  }
  for (const type of ['focus', 'blur', 'resize', 'visibilitychange', 'DOMContentLoaded']) {
    window.addEventListener(type, () => setTimeout(reportState));
  }
  return requestWindow;
}
