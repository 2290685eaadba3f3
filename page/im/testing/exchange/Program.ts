/*
 * Reads a bundle's text once, wraps it in a function whose parameters are the module variables and
 * the replaced globals, and calls that function anew for each run. Timers, `Date` and the promise
 * form of `setTimeout` all lead to the given clock. Compiled scripts are shared between runs,
 * while `module` and the scope object are made for each.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { Script } from 'node:vm';
import type { Clock } from '@/imClient/clock';

type Globals = Record<string, unknown>;

const load = createRequire(import.meta.url);

/**
 * A bundle that can be run any number of times in one process. Each run has modules of its own, as each load of a page
 * has, and lives in the given time and among the given globals.
 */
export class Program<Exports> {
  readonly #path: string;
  readonly #source: string;
  readonly #scripts = new Map<string, Script>();

  constructor(path: string) {
    this.#path = path;
    this.#source = readFileSync(path, 'utf8');
  }

  run(clock: Clock, more: Globals = {}): Exports {
    const globals = { ...timersOf(clock), ...more };
    // Inherits from the real global object, so the bundle finds the replacements first on
    // `globalThis` and everything else behind them.
    const scope = Object.create(globalThis, Object.getOwnPropertyDescriptors(globals));
    // These names are the key of the compiled scripts, being all that differs in the wrapped text.
    // The line break before the closing brace keeps a line comment at the bundle's end from
    // swallowing it.
    const names = ['module', 'exports', 'require', 'globalThis', ...Object.keys(globals)].join();
    const script =
      this.#scripts.get(names) ?? new Script(`(function(${names}){${this.#source}\n})`, { filename: this.#path });
    this.#scripts.set(names, script);

    const module = { exports: {} };
    const sleep = (ms: number, value: unknown, { signal }: { signal?: AbortSignal } = {}) =>
      new Promise((resolve, reject) => {
        signal?.throwIfAborted();
        signal?.addEventListener('abort', () => reject(signal.reason), { once: true });
        clock.after(ms, () => resolve(value));
      });
    const require = (name: string) =>
      name === 'node:timers/promises' ? { ...load(name), setTimeout: sleep } : load(name);
    script.runInThisContext()(module, module.exports, require, scope, ...Object.values(globals));
    return module.exports as Exports;
  }
}

function timersOf(clock: Clock): Globals {
  class VirtualDate extends Date {
    constructor(...values: []) {
      super(...((values.length > 0 ? values : [clock.now()]) as []));
    }

    static override now = clock.now;
  }
  const start =
    (repeat: boolean) =>
    (run: (...values: unknown[]) => void, ms: number, ...values: unknown[]) => {
      const timer = { cancel: () => {}, ref: () => timer, unref: () => timer };
      // An interval plans its next turn before it runs, so a callback that clears it cancels that
      // next turn. Zero or missing delays become 1 ms.
      const plan = () => {
        timer.cancel = clock.after(Math.max(1, ms || 0), () => {
          if (repeat) plan();
          run(...values);
        });
      };
      plan();
      return timer;
    };
  const stop = (timer?: { cancel?(): void }) => timer?.cancel?.();
  return {
    Date: VirtualDate,
    setTimeout: start(false),
    setInterval: start(true),
    clearTimeout: stop,
    clearInterval: stop,
  };
}
