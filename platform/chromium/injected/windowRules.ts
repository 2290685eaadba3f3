import type { ToShell } from './wire';

/** Makes a browser's window behave as an application's. Returns the way to report a wish for a new window. */
export function installWindowRules(post: (message: ToShell) => void, developerTools: boolean) {
  function requestWindow(address: string): void {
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

  // For a scheme of another program the browser would block the window with a question of its own.
  const { navigation } = window as unknown as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { url } = (event as unknown as { destination: { url: string } }).destination;
    if (/^(https?|blob|data|about):/.test(url)) return;
    event.preventDefault();
    requestWindow(url);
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

  // The browser's own menu is of use for text only: copy, paste and spelling.
  afterPage('contextmenu', (event) => {
    const isEditable = event.target instanceof Element && event.target.matches(':read-write');
    if (!developerTools && !isEditable && getSelection()?.isCollapsed !== false) event.preventDefault();
  });

  // A file that is dropped where the page takes none would be opened in its place.
  for (const type of ['dragover', 'drop'] as const) {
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
