import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { Lifecycle } from '../common/Lifecycle';
import type { Application, DirectoryKind, PlatformWindow, WindowOptions } from '../types';
import { takeInstanceLock } from './instanceLock';
import { startAfterExit } from './programs';
import { configDirectory, downloadsDirectory, userLocale } from './userEnvironment';

interface ApplicationSetup<Window> {
  packaged: boolean;
  version: string;
  makeWindow(options: WindowOptions): Window;
  /** The last step of an orderly quit. */
  shutDown(): Promise<void>;
}

export class LinuxApplication<Window extends PlatformWindow> extends Lifecycle<Window> implements Application {
  readonly packaged: boolean;
  readonly version: string;
  name = 'app';
  readonly #shutDown: () => Promise<void>;
  readonly #ready: Promise<void>;
  #userData: string | undefined;
  #lock: ReturnType<typeof takeInstanceLock> | undefined;
  #restartCommand: string[] | undefined;
  #ending = false;

  constructor({ packaged, version, makeWindow, shutDown }: ApplicationSetup<Window>) {
    super(makeWindow);
    this.packaged = packaged;
    this.version = version;
    this.#shutDown = shutDown;
    // A launch that lost the lock quits when it is ready, so its knock must be through by then.
    this.#ready = nextTurn().then(() => this.#lock?.settled);
    process.once('exit', () => this.#restartCommand && startAfterExit(this.#restartCommand));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => this.quit());
  }

  get lostLock(): boolean {
    return this.#lock?.held === false;
  }

  locale(): string {
    return userLocale();
  }

  setName(name: string): void {
    this.name = name;
  }

  directory(kind: DirectoryKind): string {
    if (kind === 'temp') return tmpdir();
    if (kind === 'downloads') return downloadsDirectory();
    return kind === 'appData' ? configDirectory() : (this.#userData ?? join(configDirectory(), this.name));
  }

  setUserDataDirectory(path: string): void {
    this.#userData = path;
  }

  /** A launch that lost the lock may still show a dialog, but the profile belongs to the other instance. */
  browserProfileDirectory(): string {
    return this.lostLock ? this.temporaryProfileDirectory() : join(this.directory('userData'), 'Browser');
  }

  /** Ends with this process. */
  temporaryProfileDirectory(): string {
    const directory = mkdtempSync(join(tmpdir(), 'profile-'));
    process.once('exit', () => rmSync(directory, { recursive: true, force: true, maxRetries: 3 }));
    return directory;
  }

  takeInstanceLock(): boolean {
    this.#lock ??= takeInstanceLock(this.directory('userData'), () => {
      void this.#ready.then(() => this.emit('secondInstance'));
    });
    return this.#lock.held;
  }

  whenReady(): Promise<void> {
    return this.#ready;
  }

  exit(code: number): void {
    process.exit(code);
  }

  /** The first reason to end decides the code. */
  exitAfter(lastStep: Promise<unknown>, code: number): void {
    if (this.#ending) return;
    this.#ending = true;
    void lastStep.finally(() => this.exit(code));
  }

  restartAfterExit(programPath = process.env.APPIMAGE): void {
    // The running program of an AppImage lies in a mount that goes away with this process.
    this.#restartCommand = programPath
      ? [programPath, ...process.argv.slice(2)]
      : [process.execPath, ...process.execArgv, ...process.argv.slice(1)];
  }

  setModelId(): void {}

  startsAtLogin(): boolean {
    return false;
  }

  setStartsAtLogin(): void {}

  protected finishQuit(): void {
    this.exitAfter(this.#shutDown(), 0);
  }
}
