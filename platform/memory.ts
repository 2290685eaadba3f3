import { MessageRouter } from './common/MessageRouter';
import { MemoryApplication, type MemoryOptions } from './memory/MemoryApplication';
import { MemoryDesktop } from './memory/MemoryDesktop';
import { MemoryDialogs } from './memory/MemoryDialogs';
import { MemorySession } from './memory/MemorySession';
import { MemoryWindow } from './memory/MemoryWindow';
import type { Platform } from './types';

export type MemoryPlatform = ReturnType<typeof createMemoryPlatform>;

/**
 * A platform for tests that plays Linux, macOS or Windows and touches no file. Beside the interface, each of its objects
 * records what the shell did and has operations that play the user, the page or the system.
 */
export function createMemoryPlatform(options: MemoryOptions = {}) {
  const system = options.system ?? 'linux';
  const messages = new MessageRouter();
  const app: MemoryApplication = new MemoryApplication(
    { ...options, system },
    (windowOptions) => new MemoryWindow(windowOptions, { messages, windows: () => app.windows.all() }),
  );
  return {
    system,
    app,
    windows: app.windows,
    messages,
    session: new MemorySession(),
    dialogs: new MemoryDialogs(),
    desktop: new MemoryDesktop(system),
  } satisfies Platform;
}
