// The service publishes no version of the web page, so the check is switched off: a browser gets the newest page with
// each load, and the desktop client has its own updater.

export type VersionCheckResult = { status: 'update'; version: string } | { status: 'latest' | 'skipped' | 'error' };

interface VersionCheckOptions {
  /** Milliseconds between two checks. */
  interval?: number;
  /** The longest wait after failed checks, in milliseconds. */
  maxBackoff?: number;
  onNewVersion?(reloadWanted: boolean, version: string): void;
}

/** Returns the function that stops the check. */
export function startVersionCheck(_options: VersionCheckOptions = {}): () => void {
  return () => {};
}

export async function checkVersionOnceWithStatus(): Promise<VersionCheckResult> {
  return { status: 'skipped' };
}
