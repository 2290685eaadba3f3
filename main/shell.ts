import type { Platform } from '@platform/types';
import type { ZunoConfig } from './config';
import type { Lifecycle } from './lifecycle';
import type { PageChannels } from './pageChannels';
import type { TrustedShell } from './trustedShell';

/** What the entry knows about this build and this run. */
export interface ShellOptions {
  config: ZunoConfig;
  /** The built page with its static files. */
  pageFolder: string;
  bridgeScript: string;
  /** Hosts whose links are trusted without a question. The page keeps the same list. */
  previewHosts: string[];
  /** The development server, in a development run only. */
  devServerUrl?: string;
  /** Runs the step when the process ends, also on an immediate exit. */
  atExit(step: () => void): void;
}

/** What each job of the shell is set up with. */
export interface Shell extends ShellOptions {
  platform: Platform;
  isDevelopment: boolean;
  /** Settled: the former product's directory while a migration is pending. */
  userData: string;
  lifecycle: Lifecycle;
  trust: TrustedShell;
  channels: PageChannels;
}
