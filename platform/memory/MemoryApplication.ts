import { join } from 'node:path';
import { Lifecycle } from '../common/Lifecycle';
import type { Application, DirectoryKind, SystemName, WindowOptions } from '../types';
import type { MemoryWindow } from './MemoryWindow';

export interface MemoryOptions {
  system?: SystemName;
  /** The directories lie below it: `appData`, `downloads` and `temp`. None is created. */
  home?: string;
  packaged?: boolean;
  version?: string;
  locale?: string;
  /** Another instance holds the lock. */
  lockTaken?: boolean;
}

/** Play the system with `emit`: `secondInstance`, `activate`, `openAddress`. */
export class MemoryApplication extends Lifecycle<MemoryWindow> implements Application {
  readonly packaged: boolean;
  readonly version: string;
  name = 'app';
  modelId: string | undefined;
  /** The directory on which the lock was asked for. */
  lockDirectory: string | undefined;
  /** Set once the process would have ended. */
  exitCode: number | undefined;
  restart: { programPath: string | undefined } | undefined;
  readonly #options: MemoryOptions;
  #userData: string | undefined;
  #startsAtLogin = false;

  constructor(options: MemoryOptions, makeWindow: (options: WindowOptions) => MemoryWindow) {
    super(makeWindow);
    this.#options = options;
    this.packaged = options.packaged ?? true;
    this.version = options.version ?? '1.0.0';
  }

  locale(): string {
    return this.#options.locale ?? 'en-US';
  }

  setName(name: string): void {
    this.name = name;
  }

  directory(kind: DirectoryKind): string {
    if (kind === 'userData') return this.#userData ?? join(this.directory('appData'), this.name);
    return join(this.#options.home ?? '/nonexistent', kind);
  }

  setUserDataDirectory(path: string): void {
    this.#userData = path;
  }

  takeInstanceLock(): boolean {
    this.lockDirectory = this.directory('userData');
    return !this.#options.lockTaken;
  }

  /** Never settles in a process that has ended before. */
  whenReady(): Promise<void> {
    return new Promise((resolve) => queueMicrotask(() => this.exitCode === undefined && resolve()));
  }

  exit(code: number): void {
    this.exitCode ??= code;
  }

  restartAfterExit(programPath?: string): void {
    this.restart = { programPath };
  }

  setModelId(id: string): void {
    if (this.#options.system === 'windows') this.modelId = id;
  }

  startsAtLogin(): boolean {
    return this.#startsAtLogin;
  }

  setStartsAtLogin(starts: boolean): void {
    if (this.#options.system !== 'linux') this.#startsAtLogin = starts;
  }

  protected finishQuit(): void {
    this.exit(0);
  }
}
