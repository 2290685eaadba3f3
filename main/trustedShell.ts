import type { Contents, PlatformWindow, Sender, Windows } from '@platform/types';
import { isTrustedSenderUrl, type ShellPageAddresses } from '@shared/shellTrust';

/**
 * Knows which windows show the shell's own page. During single sign-on the same windows show pages of others, and
 * those must reach nothing.
 */
export class TrustedShell {
  readonly #windows: Windows;
  readonly #addresses: ShellPageAddresses;
  readonly #trustedShellContents = new WeakSet<Contents>();

  constructor(windows: Windows, addresses: ShellPageAddresses) {
    this.#windows = windows;
    this.#addresses = addresses;
  }

  isShellPage(address: string): boolean {
    return isTrustedSenderUrl(address, this.#addresses);
  }

  /** Call it before the first load. Only commits count: a navigation that has merely started can still be cancelled. */
  trackTrustedShellDocument({ contents }: PlatformWindow): void {
    contents.on('navigated', ({ address, isMainFrame }) => {
      if (!isMainFrame) return;
      if (this.isShellPage(address)) this.#trustedShellContents.add(contents);
      else this.#trustedShellContents.delete(contents);
    });
    contents.once('destroyed', () => this.#trustedShellContents.delete(contents));
  }

  showsShellPage({ contents }: PlatformWindow): boolean {
    return this.#trustedShellContents.has(contents);
  }

  /** The sender's window, if the sender is the shell page. A frame that has gone may have been anybody's. */
  resolveTrustedSender({ contents, frame }: Sender): PlatformWindow | undefined {
    if (frame !== 'top' || !this.#trustedShellContents.has(contents)) return undefined;
    const window = this.#windows.of(contents);
    return window?.isDestroyed() ? undefined : window;
  }
}
