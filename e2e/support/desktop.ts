import { expect } from 'vitest';
import { DesktopProgram } from './DesktopProgram';
import { type Display, startDisplay } from './display';
import { test as browserTest } from './journey';

interface Fixtures {
  $worker: { display: Display };
  $test: { desktop: DesktopProgram };
}

/** A journey in the real shell's window, against the local service. An uncaught error of a page fails it. */
export const test = browserTest.extend<Fixtures>({
  display: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
    async ({}, use) => {
      const display = await startDisplay();
      await use(display);
      await display.stop();
    },
    { scope: 'worker' },
  ],

  desktop: async ({ service, display }, use) => {
    const desktop = new DesktopProgram(service.origin, display.display);
    await use(desktop);
    await desktop.uninstall();
    expect(desktop.pageErrors).toEqual([]);
  },
});
