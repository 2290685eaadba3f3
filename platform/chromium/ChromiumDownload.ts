import { randomUUID } from 'node:crypto';
import { copyFile, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { BaseDownload } from '../common/BaseDownload';
import type { DownloadOutcome } from '../types';
import type { DownloadProgress } from './protocol';

/** A download that the browser is writing to `file`. */
export interface Transfer {
  file: string;
  stop(): void;
}

/** The browser fetches while the path is being chosen; the file is moved there once both are done. */
export class ChromiumDownload extends BaseDownload {
  readonly #transfer: Transfer | undefined;
  readonly #fetched: Promise<DownloadOutcome>;
  #settleFetched: (outcome: DownloadOutcome) => void = () => {};
  #isFetching = true;
  #cancelled = false;

  /** Without a transfer the download has failed before its first byte. */
  constructor(redirectChain: string[], suggestedName: string, transfer?: Transfer) {
    super(redirectChain, suggestedName);
    this.#transfer = transfer;
    this.#fetched = new Promise((resolve) => {
      this.#settleFetched = resolve;
    });
    if (!transfer) this.endFetch('interrupted');
  }

  cancel(): void {
    this.#cancelled = true;
    if (this.#isFetching) this.#transfer?.stop();
    this.endFetch('cancelled');
  }

  progress({ state, receivedBytes, totalBytes }: DownloadProgress): void {
    // The browser says "canceled" of a broken download too; a real cancel has ended the fetch before.
    if (state !== 'inProgress') this.endFetch(state === 'completed' ? 'completed' : 'interrupted');
    else if (this.#isFetching) this.emit('updated', { receivedBytes, totalBytes });
  }

  endFetch(outcome: DownloadOutcome): void {
    this.#isFetching = false;
    this.#settleFetched(outcome);
  }

  /** To be called once the shell's listener has had its say. */
  async finish(askForPath: () => Promise<string | undefined>): Promise<void> {
    if (this.#isFetching && !this.savePath()) {
      const path = await askForPath().catch(() => undefined);
      if (path) this.setSavePath(path);
      else this.cancel();
    }
    const fetched = await this.#fetched;
    let outcome = this.#cancelled ? 'cancelled' : fetched;
    if (this.#transfer) {
      if (outcome === 'completed') outcome = await this.#deliver(this.#transfer.file);
      await rm(this.#transfer.file, { force: true }).catch(() => {});
    }
    this.emit('done', outcome);
  }

  async #deliver(file: string): Promise<DownloadOutcome> {
    const target = this.savePath();
    try {
      await rename(file, target).catch(() => copyAcrossVolumes(file, target));
      return 'completed';
    } catch (error) {
      console.warn('[platform] could not save a download:', error);
      return 'interrupted';
    }
  }
}

/** By way of a second name, so that a full disk leaves no half file under the real one. */
async function copyAcrossVolumes(file: string, target: string): Promise<void> {
  const partial = join(dirname(target), `.${randomUUID()}.part`);
  try {
    await copyFile(file, partial);
    await rename(partial, target);
  } finally {
    await rm(partial, { force: true });
  }
}
