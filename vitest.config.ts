import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';

/** These measure, so they run last and alone: beside other browsers even processor time doubles. */
const TIMED = ['e2e/onboarding/smoothness.test.ts'];

const journeys = {
  globalSetup: ['e2e/support/buildOnce.ts'],
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 30_000 } },
  // What runs on this machine is never asked for at a proxy.
  env: { no_proxy: '127.0.0.1,localhost' },
  // Hundreds of journeys share the processor. The report still names each that needed its second try.
  retry: 1,
};

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    // Files share their worker, which is five times as fast and shows what a test leaves behind.
    isolate: false,
    restoreMocks: true,
    unstubGlobals: true,
    unstubEnvs: true,
    silent: 'passed-only',
    // Not the idle callbacks: test/setup.ts keeps them from fetching code that would arrive in another test.
    fakeTimers: {
      toFake: [
        ...(['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'setImmediate', 'clearImmediate'] as const),
        ...(['requestAnimationFrame', 'cancelAnimationFrame', 'Date', 'performance'] as const),
      ],
    },
    projects: [
      {
        extends: true,
        test: {
          name: 'page',
          environment: 'happy-dom',
          // The environment replaces nothing that exists, and newer versions of Node.js have a storage of their own.
          execArgv: 'localStorage' in globalThis ? ['--no-experimental-webstorage'] : [],
          include: ['page/**/*.test.{ts,tsx}'],
          setupFiles: ['test/setup.ts'],
          testTimeout: 20_000,
          css: false,
        },
      },
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{bridge,main,platform,scripts,service,shared}/**/*.test.ts'],
          testTimeout: 20_000,
        },
      },
      {
        extends: true,
        test: {
          ...journeys,
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          exclude: TIMED,
          maxWorkers: Math.min(5, availableParallelism() + 1),
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: { ...journeys, name: 'timed', include: TIMED, maxWorkers: 1, sequence: { groupOrder: 2 } },
      },
    ],
  },
});
