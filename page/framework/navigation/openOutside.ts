import { getDesktopLinksBridge } from '../desktop/desktopBridge';

export interface OpenOptions {
  /** Nothing when the browser blocks it. */
  open(address: string, target: string): Window | null;
  getLinksBridge(): { openExternal(address: string): Promise<{ ok: boolean }> } | undefined;
}

const pageOptions: OpenOptions = {
  open: (address, target) => window.open(address, target),
  getLinksBridge: getDesktopLinksBridge,
};

/**
 * Shows a web page of its own: a tab in a browser, the system's browser in the shell. Call it within the click, or the
 * browser takes the tab for a pop-up. An address that has to be asked for comes as a function. Answers whether the page
 * has opened.
 */
export async function openOutside(
  address: string | (() => Promise<string>),
  { open, getLinksBridge }: OpenOptions = pageOptions,
): Promise<boolean> {
  const find = () => (typeof address === 'string' ? address : address());
  const shell = getLinksBridge();
  if (shell)
    return shell.openExternal(await find()).then(
      ({ ok }) => ok,
      () => false,
    );

  // Opened with "noopener" a tab can't be told from a blocked one, so it starts blank and is cut loose by hand.
  const tab = open('about:blank', '_blank');
  if (!tab) return false;
  tab.opener = null;
  try {
    tab.location.href = await find();
    return true;
  } catch (error) {
    tab.close();
    throw error;
  }
}
