// What surrounds the page in a test. The test runner takes every stub away again after the test.
import type { DesktopGlobals } from '@shared/desktopRecords';
import { vi } from 'vitest';

type DeepPartial<T> = {
  [Key in keyof T]?: T[Key] extends (...values: never[]) => unknown ? T[Key] : DeepPartial<T[Key]>;
};

/** Changes the address, origin included, without loading anything. */
export function setPageAddress(address: string): void {
  const page: (Window & { happyDOM?: { setURL(address: string): void } }) | undefined = globalThis.window;
  page?.happyDOM?.setURL(address);
}

/** Keeps the page from leaving, and notes each attempt: "replace /login", "assign https://…", "reload". */
export function recordNavigations(): string[] {
  const navigations: string[] = [];
  for (const kind of ['assign', 'replace'] as const) {
    vi.spyOn(location, kind).mockImplementation((address) => void navigations.push(`${kind} ${address}`));
  }
  vi.spyOn(location, 'reload').mockImplementation(() => void navigations.push('reload'));
  return navigations;
}

/** Puts the page into a shell whose bridge has just the given parts. */
export function stubShell(globals: DeepPartial<DesktopGlobals> = { zunoDesktop: {} }): void {
  for (const [name, value] of Object.entries({ __POWERED_DESKTOP__: true, ...globals })) vi.stubGlobal(name, value);
}

/** Makes every use of both storages throw, as a browser with blocked site data does. */
export function blockStorage(): void {
  const refuse = () => {
    throw new DOMException('Access is denied for this document', 'SecurityError');
  };
  for (const name of ['localStorage', 'sessionStorage']) vi.stubGlobal(name, new Proxy({}, { get: refuse }));
}
