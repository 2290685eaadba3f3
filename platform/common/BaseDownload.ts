import type { Download, DownloadEvents } from '../types';
import { Emitter } from './Emitter';

/** What the shell's listener reads of a download and decides about it. */
export abstract class BaseDownload extends Emitter<DownloadEvents> implements Download {
  readonly address: string;
  readonly redirectChain: readonly string[];
  readonly suggestedName: string;
  /** Where the save dialog starts, when the shell has said so. */
  dialogPath: string | undefined;
  #savePath = '';

  constructor(redirectChain: readonly string[], suggestedName: string) {
    super();
    this.address = redirectChain.at(-1) ?? '';
    this.redirectChain = redirectChain;
    this.suggestedName = suggestedName;
  }

  abstract cancel(): void;

  savePath(): string {
    return this.#savePath;
  }

  setSavePath(path: string): void {
    this.#savePath = path;
  }

  presetSaveDialog(defaultPath: string): void {
    this.dialogPath = defaultPath;
  }
}
