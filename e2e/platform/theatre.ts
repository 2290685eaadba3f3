import { type ChildProcess, execFile, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Area } from '@platform/linux/XDisplay';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { test as base, expect, vi } from 'vitest';
import { findChromium } from '../../scripts/lib/install.js';
import { divideScreen, startDisplay } from '../support/display';
import type { Puppet } from './puppet';

const PATIENCE = { timeout: 30_000, interval: 25 };

const PAGE = `<!doctype html><meta charset="utf-8"><title>Puppet page</title>
<script>door.send('note', 'first script sees ' + door.arguments + ' at ' + door.documentAddress)</script>
<h1>Puppet</h1><input aria-label="Text"><input type="file" aria-label="File">`;

/** Exposes all of the host but the channel `secret`. */
const BRIDGE = `const { expose, invoke, ...open } = bridgeHost;
expose('door', { ...open, invoke: (channel, ...values) => invoke(channel === 'secret' ? 'refused' : channel, ...values) });`;

/** What a test's page finds under the name `door`. */
declare global {
  const door: Omit<import('@platform/types').BridgeHost, 'expose'>;
}

/** The real platform under a puppet shell, with a home of its own. */
export class Theatre {
  readonly home = mkdtempSync(join(tmpdir(), 'platform-'));
  readonly env: NodeJS.ProcessEnv;
  readonly #program: string;
  readonly #cleanUps: (() => unknown)[] = [];
  #shell: ChildProcess | undefined;

  constructor(program: string, display: string) {
    this.#program = program;
    mkdirSync(join(this.home, 'page'));
    mkdirSync(join(this.home, 'bin'));
    writeFileSync(join(this.home, 'page/index.html'), PAGE);
    writeFileSync(join(this.home, 'bridge.js'), BRIDGE);
    writeFileSync(join(this.home, 'notes'), '');
    this.env = {
      PATH: `${join(this.home, 'bin')}:${process.env.PATH}`,
      HOME: this.home,
      DISPLAY: display,
      ZUNO_BROWSER: findChromium(),
      ZUNO_DEBUG_PORT_FILE: join(this.home, 'port'),
    };
  }

  /** The browser's start script keeps the real path. */
  hideZenity(): void {
    const browser = this.addProgram('browser', `PATH='${process.env.PATH}' exec '${findChromium()}' "$@"`);
    Object.assign(this.env, { PATH: join(this.home, 'bin'), ZUNO_BROWSER: browser });
  }

  /** Puts a shell script in front of the system's program of that name. */
  addProgram(name: string, script: string): string {
    const file = join(this.home, 'bin', name);
    writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    return file;
  }

  launch(...options: string[]): ChildProcess {
    return fork(this.#program, options, { env: this.env, execArgv: [], serialization: 'advanced' });
  }

  async start(): Promise<ChildProcess> {
    this.#shell = this.launch();
    await this.noted('loaded');
    return this.#shell;
  }

  /** Runs a step in the shell. It travels as text, so it sees only its arguments. */
  async run<Result, Value>(step: (puppet: Puppet, value: Value) => Result, value?: Value): Promise<Awaited<Result>> {
    if (!this.#shell) throw new Error('No shell runs');
    this.#shell.send({ step: String(step), value });
    const [{ result, error }] = await once(this.#shell, 'message');
    if (error) throw new Error(error);
    return result;
  }

  notes(): string[] {
    return readFileSync(join(this.home, 'notes'), 'utf8').split('\n').filter(Boolean);
  }

  async noted(line: string, times = 1): Promise<void> {
    const count = () => this.notes().filter((note) => note === line).length;
    await vi.waitFor(() => expect(count(), `"${line}" among\n${this.notes().join('\n')}\n`).toBe(times), PATIENCE);
  }

  /** The page of the first window. */
  async page(): Promise<Page> {
    const port = readFileSync(join(this.home, 'port'), 'utf8');
    const browser: Browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
    this.#cleanUps.push(() => browser.close());
    return vi.waitUntil(() => browser.contexts()[0]?.pages()[0], PATIENCE);
  }

  /** Plays the user's keyboard and mouse, and asks the window manager. */
  async xdotool(...command: (string | number)[]): Promise<string> {
    const env = { ...process.env, DISPLAY: this.env.DISPLAY };
    return (await promisify(execFile)('xdotool', command.map(String), { env })).stdout.trim();
  }

  async setMonitors(...monitors: Area[]): Promise<void> {
    this.#cleanUps.push(await divideScreen(String(this.env.DISPLAY), monitors));
  }

  /** Where the window in front is. */
  async areaInFront(): Promise<Area> {
    const geometry = await this.xdotool('getactivewindow', 'getwindowgeometry', '--shell');
    const read = (name: string) => Number(new RegExp(`^${name}=(.*)`, 'm').exec(geometry)?.[1]);
    return { left: read('X'), top: read('Y'), width: read('WIDTH'), height: read('HEIGHT') };
  }

  /** Waits until the window with this title is in front. */
  async inFront(title: string): Promise<void> {
    await vi.waitFor(async () => expect(await this.#titleInFront()).toBe(title), PATIENCE);
  }

  async dismiss(title: string, key: string): Promise<void> {
    await this.#untilGone(title, () => this.xdotool('key', key));
  }

  /** Presses the last button of a question. With the keyboard, a lost Tab would leave the focus on another. */
  async accept(title: string): Promise<void> {
    await this.#untilGone(title, async () => {
      const { width, height } = await this.areaInFront();
      const corner = ['getactivewindow', 'mousemove', '--window', '%1', width - 60, height - 40];
      await this.xdotool(...corner, 'click', 1);
    });
  }

  /** A new window drops keys and clicks until it has drawn itself. */
  async #untilGone(title: string, act: () => Promise<unknown>): Promise<void> {
    await this.inFront(title);
    const actAndLook = async () => {
      if ((await this.#titleInFront()) !== title) return true;
      // The window may go in the middle of it.
      await act().catch(() => {});
      return false;
    };
    await vi.waitUntil(actAndLook, { ...PATIENCE, interval: 250 });
  }

  #titleInFront(): Promise<string> {
    return this.xdotool('getactivewindow', 'getwindowname').catch(() => '');
  }

  /** A server of the outside world. Gives its origin. */
  async serve(listener: RequestListener): Promise<string> {
    const server = createServer(listener).listen(0, '127.0.0.1');
    await once(server, 'listening');
    this.#cleanUps.push(() => server.close().closeAllConnections());
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  }

  browserProcess(): number {
    return Number(readlinkSync(join(this.home, '.config/Puppet/Browser/SingletonLock')).split('-').at(-1));
  }

  async close(): Promise<void> {
    for (const cleanUp of this.#cleanUps) await cleanUp();
    const shells = this.notes().flatMap((note) => /^started (\d+)/.exec(note)?.[1] ?? []);
    for (const shell of shells.map(Number).filter(isRunning)) {
      process.kill(shell);
      await vi.waitUntil(() => !isRunning(shell), PATIENCE);
    }
    rmSync(this.home, { recursive: true, force: true, maxRetries: 20 });
  }
}

/** A process that has ended but that nobody has collected has no command line. */
export function isRunning(processId: number): boolean {
  try {
    return readFileSync(`/proc/${processId}/cmdline`).length > 0;
  } catch {
    return false;
  }
}

export const test = base.extend<{
  $worker: { stage: { program: string; display: string } };
  $test: { theatre: Theatre };
}>({
  stage: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
    async ({}, use) => {
      const outDir = mkdtempSync(join(tmpdir(), 'puppet-'));
      const ssr = join(import.meta.dirname, 'puppet.ts');
      const rolldownOptions = { output: { entryFileNames: 'puppet.mjs' } };
      const [{ display, stop }] = await Promise.all([
        startDisplay(),
        build({
          configFile: false,
          logLevel: 'error',
          resolve: { tsconfigPaths: true },
          build: { ssr, outDir, rolldownOptions },
        }),
      ]);
      await use({ program: join(outDir, 'puppet.mjs'), display });
      await stop();
      rmSync(outDir, { recursive: true });
    },
    { scope: 'worker' },
  ],

  theatre: async ({ stage }, use) => {
    const theatre = new Theatre(stage.program, stage.display);
    await use(theatre);
    await theatre.close();
  },
});
