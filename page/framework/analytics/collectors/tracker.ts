import type { TrackProps } from '../eventRecord';

/** What the collectors need of the tracker. */
export interface Tracker {
  isEnabled(): boolean;
  track(name: string, props?: TrackProps): void;
  pageView(pageId: string): void;
  maybeTrackLaunch(): void;
}

export interface Collectors {
  /** Installs each collector that isn't installed yet. */
  install(): void;
  /** Reports the pages and exposed elements that are in the document already. */
  rescanCurrent(): void;
  uninstall(): void;
}
