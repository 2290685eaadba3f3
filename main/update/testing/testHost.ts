import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { vi } from 'vitest';
import { scratchFolder } from '../../testing/scratchDisk';
import type { UpdaterHost } from '../updaterHost';

/** A program installed in a scratch folder `home`, with an empty update folder. */
export function createTestHost(overrides: (home: string) => Partial<UpdaterHost>): UpdaterHost & { home: string } {
  const home = scratchFolder();
  const updateFolder = join(home, 'updates');
  mkdirSync(updateFolder);
  return {
    home,
    updateFolder,
    config: {
      appId: 'com.example.app',
      updaterCodeSigningTeamId: 'TEAM1',
      updaterWindowsPublisherName: 'Example, Ltd.',
    },
    system: 'linux',
    arch: 'x64',
    version: '1.0.0',
    execPath: join(home, 'program'),
    env: {},
    log: { info: vi.fn(), warn: vi.fn() },
    openPackage: vi.fn(),
    relaunchFrom: vi.fn(),
    ...overrides(home),
  };
}
