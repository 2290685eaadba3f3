import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { vi } from 'vitest';
import { findChromium } from '../../scripts/lib/install.js';
import { stageDesktop } from '../../scripts/lib/stage.js';
import { hurry } from './hurry';

const PATIENCE = { timeout: 30_000, interval: 50 };

/** One installed desktop program with a home of its own, on a virtual display. */
export class DesktopProgram {
  readonly home = mkdtempSync(join(tmpdir(), 'zuno-desktop-'));
  readonly appData = join(this.home, 'config');
  readonly userData = join(this.appData, '穗澜');
  readonly pageFolder = join(this.home, 'program/page');
  readonly env: NodeJS.ProcessEnv;
  readonly program: string;
  readonly arguments: string[] = [];
  /** What the shell has logged. */
  log = '';
  /** Uncaught errors of the pages in its windows. */
  readonly pageErrors: Error[] = [];
  readonly #portFile = join(this.home, 'debug-port');
  readonly #openedFile = join(this.home, 'opened');
  #browser?: Browser;

  constructor(serviceOrigin: string, display: string) {
    this.program = stageDesktop(join(this.home, 'program'), serviceOrigin);
    this.env = {
      PATH: `${join(this.home, 'bin')}:${process.env.PATH}`,
      LANG: 'en_US.UTF-8',
      DISPLAY: display,
      HOME: this.home,
      XDG_CONFIG_HOME: this.appData,
      ZUNO_BROWSER: findChromium(),
      ZUNO_DEBUG_PORT_FILE: this.#portFile,
    };
    writeFileSync(this.#openedFile, '');
    this.installCommand('xdg-open', `echo "$1" >> '${this.#openedFile}'`);
  }

  /** Puts a shell script first on the program's path. */
  installCommand(name: string, script: string): string {
    mkdirSync(join(this.home, 'bin'), { recursive: true });
    const path = join(this.home, 'bin', name);
    writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    return path;
  }

  /** What the program has handed to the system to open. No browser starts for it. */
  opened(): string[] {
    return readFileSync(this.#openedFile, 'utf8').split('\n').filter(Boolean);
  }

  /** Launches the shell and resolves to its exit code. */
  async launch(): Promise<number | null> {
    const shell = spawn(process.execPath, [this.program, ...this.arguments], {
      cwd: this.home,
      env: this.env,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    for (const output of [shell.stdout, shell.stderr]) {
      output.on('data', (chunk) => {
        this.log += chunk;
      });
    }
    const [code] = await once(shell, 'exit');
    return code;
  }

  /** Starts the shell and gives the page of its main window, also when the shell restarts itself first. */
  start(): Promise<Page> {
    return this.attachAfter(() => void this.launch());
  }

  /** Gives the page of the main window of the run that the step brings about. */
  async attachAfter(step: () => void): Promise<Page> {
    rmSync(this.#portFile, { force: true });
    step();
    const address = () => `http://127.0.0.1:${readFileSync(this.#portFile, 'utf8').trim()}`;
    // The defaults would take downloads and focus away from the shell.
    this.#browser = await vi.waitFor(() => chromium.connectOverCDP(address(), { noDefaults: true }), PATIENCE);
    for (const context of this.#browser.contexts()) {
      context.on('weberror', (event) => this.pageErrors.push(event.error()));
      await hurry(context);
    }
    return this.page((url) => url.pathname === '/index.html');
  }

  /** The pages of all windows, dialogs included. */
  pages(): Page[] {
    return this.#browser?.contexts()[0]?.pages() ?? [];
  }

  /** Waits for a window whose address fits. */
  page(fits: (url: URL) => boolean): Promise<Page> {
    return vi.waitUntil(
      () => this.pages().find((page) => URL.canParse(page.url()) && fits(new URL(page.url()))),
      PATIENCE,
    );
  }

  isRunning(): boolean {
    return this.#shellProcesses().length > 0;
  }

  async quit(): Promise<void> {
    await this.#browser?.close();
    for (const id of this.#shellProcesses()) process.kill(id);
    await vi.waitUntil(() => !this.isRunning(), PATIENCE);
  }

  /** No part of it has time for a last word. */
  async kill(): Promise<void> {
    for (const id of this.#shellProcesses()) process.kill(id, 'SIGKILL');
    for (const id of processesWith((words) => words.some((word) => word.includes(this.userData)))) {
      process.kill(id, 'SIGKILL');
    }
    await vi.waitUntil(() => !this.isRunning(), PATIENCE);
  }

  async uninstall(): Promise<void> {
    await this.quit();
    // The runner shows it for a failed test only.
    console.info(this.log);
    rmSync(this.home, { recursive: true, force: true, maxRetries: 10 });
  }

  /** Found by the program's path, which lies in this home: a shell that has restarted is no child of the test. */
  #shellProcesses(): number[] {
    return processesWith((words) => words.includes(this.program));
  }
}

function processesWith(fits: (commandLine: string[]) => boolean): number[] {
  const isOne = (id: string) => {
    try {
      return fits(readFileSync(`/proc/${id}/cmdline`, 'utf8').split('\0'));
    } catch {
      return false;
    }
  };
  return readdirSync('/proc').filter(isOne).map(Number);
}
