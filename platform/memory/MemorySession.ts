/*
 * Plays the browsing session with a cookie list in memory and downloads that a test drives by
 * hand. `beginDownload` announces a download to the shell and returns it, and the test then calls
 * `progress` and `finish` on it. Its `outcome` is set once and settles any race between the
 * shell's `cancel` and the test's `finish`.
 */
import { BaseDownload } from '../common/BaseDownload';
import { matchesCookie } from '../common/cookies';
import { Emitter } from '../common/Emitter';
import type { BrowsingSession, Contents, Cookie, CookieFilter, DownloadOutcome, SessionEvents } from '../types';

export class MemorySession extends Emitter<SessionEvents> implements BrowsingSession {
  jar: Cookie[] = [];
  readonly cleared: ('cache' | 'authCache')[] = [];

  async cookies(filter: CookieFilter): Promise<Cookie[]> {
    return this.jar.filter((cookie) => matchesCookie(cookie, filter));
  }

  async removeCookie(address: string, name: string): Promise<void> {
    // A cookie goes only if both name and address match; one of the same name for another site
    // stays.
    this.jar = this.jar.filter((cookie) => cookie.name !== name || !matchesCookie(cookie, { address }));
  }

  async clearCache(): Promise<void> {
    this.cleared.push('cache');
  }

  async clearAuthCache(): Promise<void> {
    this.cleared.push('authCache');
  }

  /** A server begins to send a file. `redirectChain` starts with the address that was asked for. */
  beginDownload(contents: Contents, redirectChain: string[], suggestedName = 'file.bin'): MemoryDownload {
    const download = new MemoryDownload(redirectChain, suggestedName);
    this.emit('download', download, contents);
    return download;
  }
}

class MemoryDownload extends BaseDownload {
  outcome: DownloadOutcome | undefined;

  cancel(): void {
    if (this.outcome) return;
    this.outcome = 'cancelled';
    // `done` must not come from inside `cancel`, so it waits for a microtask. The outcome is
    // already set, which silences any `progress` or `finish` in between.
    queueMicrotask(() => this.emit('done', 'cancelled'));
  }

  progress(receivedBytes: number, totalBytes: number): void {
    if (!this.outcome) this.emit('updated', { receivedBytes, totalBytes });
  }

  /** `cancelled` also plays a user who dismisses the save dialog. No file is written. */
  finish(outcome: DownloadOutcome = 'completed'): void {
    if (this.outcome) return;
    this.outcome = outcome;
    this.emit('done', outcome);
  }
}
