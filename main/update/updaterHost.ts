import type { SystemName } from '@platform/types';

/** What the updater needs of the build configuration. */
export interface UpdaterConfig {
  appId: string;
  /** Without it the updater counts as not configured. */
  updaterApiUrl?: string;
  updaterCodeSigningTeamId: string;
  updaterWindowsPublisherName: string;
}

export type UpdaterLog = Pick<Console, 'info' | 'warn'>;

/** The running program as the updater sees it. */
export interface UpdaterHost {
  config: UpdaterConfig;
  system: SystemName;
  /** The processor, as `process.arch` names it. */
  arch: string;
  version: string;
  execPath: string;
  env: NodeJS.ProcessEnv;
  /** Holds packages, unfinished downloads and what the macOS install script leaves. Created on first use. */
  updateFolder: string;
  log: UpdaterLog;
  /** Hands a file to the system's default handler; rejects when that fails. */
  openPackage(path: string): Promise<void>;
  /** Has this executable started once the process has ended. */
  relaunchFrom(path: string): void;
}
