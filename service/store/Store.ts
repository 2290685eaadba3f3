import { type Blobs, blobsInMemory } from './blobs';
import { DataFolder, type Tables } from './DataFolder';
import { MessageLog } from './MessageLog';

const SAVE_DELAY_MS = 200;

/** All state of the service: in memory, and mirrored to a data folder when there is one. */
export class Store {
  readonly blobs: Blobs;
  /** No earlier run has left anything. */
  readonly isNew: boolean;
  messages: MessageLog;
  readonly #tables: Tables;
  readonly #unsavedTables: Tables = new Map();
  readonly #folder: DataFolder | undefined;
  readonly #log: (line: string) => void;
  #saveTimer: NodeJS.Timeout | undefined;

  constructor(dataFolder: string | undefined, log: (line: string) => void) {
    this.#log = log;
    this.#folder = dataFolder === undefined ? undefined : new DataFolder(dataFolder, log);
    this.blobs = this.#folder?.blobs ?? blobsInMemory();
    this.messages = this.#newMessageLog();
    const saved = this.#folder?.load(this.messages);
    this.#tables = saved ?? new Map();
    this.isNew = !saved;
  }

  table(name: string, saved: boolean): Map<string, unknown> {
    const tables = saved ? this.#tables : this.#unsavedTables;
    const rows = tables.get(name) ?? new Map<string, unknown>();
    tables.set(name, rows);
    return rows;
  }

  /** Writes the tables, if they have changed. Messages and blobs are written as they come. */
  save(): void {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = undefined;
    this.#folder?.saveTables(this.#tables);
  }

  /** For the side effects of frequent events, such as the reminders that a burst of messages leaves. */
  saveSoon(): void {
    if (!this.#folder) return;
    this.#saveTimer ??= setTimeout(() => {
      try {
        this.save();
      } catch (error) {
        this.#log(`The state could not be saved: ${error}`);
      }
    }, SAVE_DELAY_MS);
  }

  clear(): void {
    this.#tables.clear();
    this.#unsavedTables.clear();
    this.#folder?.clearMessages();
    this.blobs.clear();
    this.messages = this.#newMessageLog();
  }

  close(): void {
    this.save();
    this.#folder?.close();
  }

  #newMessageLog(): MessageLog {
    return new MessageLog((message) => this.#folder?.saveMessage(message));
  }
}
