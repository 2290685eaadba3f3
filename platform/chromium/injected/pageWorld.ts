import type { linkWorlds } from './linkWorlds';

/** What the page's world may ask of the shell's world, whatever the bridge script exposes. */
export type ShellWorldEntry = (wish: { newWindow: string } | { pathOf: File }) => Promise<string> | undefined;

export type PageWorldEntry = (global: { name: string; value: unknown }) => void;

/** Runs in the page's own world before its first script. Nothing here is secret or privileged. */
export function startPageWorld(setup: { handshake: string; ownOrigin: string }, link: typeof linkWorlds): void {
  if (window !== window.top) return;

  function freeze(value: unknown): unknown {
    if (typeof value === 'object' && value !== null) Object.values(value).forEach(freeze);
    return Object.freeze(value);
  }

  const expose: PageWorldEntry = ({ name, value }) => {
    Object.defineProperty(window, name, { value: freeze(value), enumerable: true });
  };
  const carrier = document.createElement('i');
  const askShell = link<ShellWorldEntry>(carrier, 'page', expose);
  window.dispatchEvent(new MouseEvent(setup.handshake, { relatedTarget: carrier }));

  window.open = (address = '') => {
    void askShell({ newWindow: String(address) });
    return null;
  };

  // A picked or dropped file gets its `path` a moment after the page has first seen it.
  if (location.origin !== setup.ownOrigin) return;
  const seen = new WeakSet<File>();
  async function addPath(file: File): Promise<void> {
    if (seen.has(file)) return;
    seen.add(file);
    const path = await askShell({ pathOf: file });
    if (path) Object.defineProperty(file, 'path', { value: path });
  }
  for (const holder of [HTMLInputElement.prototype, DataTransfer.prototype]) {
    const original = Object.getOwnPropertyDescriptor(holder, 'files');
    Object.defineProperty(holder, 'files', {
      ...original,
      get() {
        const files: FileList | null = original?.get?.call(this);
        for (const file of files ?? []) addPath(file).catch(() => {});
        return files;
      },
    });
  }
}
