import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { format } from 'node:util';
import { createMemoryPlatform, type MemoryPlatform } from '@platform/memory';
import type { MemoryOptions } from '@platform/memory/MemoryApplication';
import { onTestFinished, vi } from 'vitest';
import { readConfig, type ZunoConfig } from '../config';
import { startShell } from '../startShell';
import { scratchFolder } from './scratchDisk';

export const API = 'https://api.example';
export const PROVIDER = 'https://id.example';
/** The user-data directory, relative to the home. */
export const PROFILE = 'appData/穗澜';

export interface TestShellOptions extends MemoryOptions {
  /** Files to begin with, by their path in the home. A text is written as it is, anything else as JSON. */
  files?: Record<string, unknown>;
  config?: Partial<ZunoConfig>;
  devServerUrl?: string;
  /** Runs before the shell starts. */
  prepare?(platform: MemoryPlatform): void;
}

/** A folder that goes with the test. */
export function createHome(files: Record<string, unknown> = {}): string {
  const home = scratchFolder();
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(home, path)), { recursive: true });
    writeFileSync(join(home, path), typeof content === 'string' ? content : JSON.stringify(content));
  }
  return home;
}

/** Lets everything run that the shell and the platform have deferred. */
export function settled(): Promise<void> {
  return setImmediate();
}

/** Fake timers and clock until the test ends; deferred steps still run by themselves. */
export function useFakeClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
}

/** Starts to record the console and returns the reader of all its lines. */
export function recordLog(): () => string {
  const lines: string[] = [];
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...values) => lines.push(format(...values)));
  }
  return () => lines.join('\n');
}

/** The whole shell on the platform in memory, with its files in a temporary home. */
export async function startTestShell({ files, config, devServerUrl, prepare, ...options }: TestShellOptions = {}) {
  const home = options.home ?? createHome(files);
  const platform = createMemoryPlatform({ ...options, home });
  const exitSteps: (() => void)[] = [];
  onTestFinished(() => platform.app.quit());
  prepare?.(platform);

  await startShell(platform, {
    config: { ...readConfig(home, { BUILD_API_URL: API, BUILD_OIDC_TRUSTED_ORIGINS: PROVIDER }), ...config },
    pageFolder: '/program/page',
    bridgeScript: '/program/node/bridge.js',
    previewHosts: ['issues.example'],
    devServerUrl,
    atExit: (step) => exitSteps.push(step),
  });
  await settled();

  const [firstWindow] = platform.windows.all();
  function newest(window = platform.windows.all().at(-1)) {
    if (!window) throw new Error('The shell has no window');
    return window;
  }

  return {
    ...platform,
    home,
    exitSteps,
    get window() {
      return newest(firstWindow);
    },
    /** The page of the main window. */
    get page() {
      return newest(firstWindow).contents;
    },
    newestWindow: () => newest(),
    async openExtraWindow() {
      platform.desktop.clickMenuItem('新建窗口');
      await settled();
      return newest();
    },
    readFile: (name: string) => readFileSync(join(platform.app.directory('userData'), name), 'utf8'),
  };
}
