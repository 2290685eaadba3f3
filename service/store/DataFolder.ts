/*
 * Keeps the tables in `state.json`, the messages in `messages.jsonl` and the blobs under
 * `objects`. `Store` calls `load` once, before anything is written; it replays the journal into
 * the message log. After that, `saveTables` replaces its file as a whole, while `saveMessage` only
 * appends. Files that can't be used are renamed, not deleted.
 */
import { appendFileSync, closeSync, existsSync, openSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type Blobs, blobsInFolder } from './blobs';
import { makePrivateFolder, OWNER_ONLY, setAside, unfinishedPath, writeAtomically } from './files';
import type { MessageLog, StoredMessage } from './MessageLog';

export type Tables = Map<string, Map<string, unknown>>;

/**
 * The state on disk. The tables are small and are rewritten as one file; messages are many, so each new or
 * changed one is a line appended to a journal.
 */
export class DataFolder {
  readonly blobs: Blobs;
  readonly #tablesPath: string;
  readonly #journalPath: string;
  readonly #log: (line: string) => void;
  #journal: number | undefined;
  #savedTables = '';

  constructor(folder: string, log: (line: string) => void) {
    makePrivateFolder(folder);
    this.blobs = blobsInFolder(join(folder, 'objects'));
    this.#tablesPath = join(folder, 'state.json');
    this.#journalPath = join(folder, 'messages.jsonl');
    this.#log = log;
  }

  /** Fills the message log and returns the tables; nothing if the folder holds no usable state. */
  load(messages: MessageLog): Tables | undefined {
    // Left by a process that died before the rename in `writeAtomically`; the state file itself is
    // still the previous one.
    this.#setAside(unfinishedPath(this.#tablesPath), 'was only half written');
    const tables = this.#readTables();
    // Without its tables the journal must go too, or the messages of the new state would be
    // appended to the old ones.
    if (tables) this.#readJournal(messages);
    else this.#setAside(this.#journalPath, 'belongs to a state that is lost');
    return tables;
  }

  saveTables(tables: Tables): void {
    const text = JSON.stringify([...tables].map(([name, rows]) => [name, [...rows]]));
    if (text === this.#savedTables) return;
    writeAtomically(this.#tablesPath, text);
    // Noted only after the write, so that a failed one is tried again at the next save.
    this.#savedTables = text;
  }

  saveMessage(message: StoredMessage): void {
    // Opened at the first message, not in the constructor: `#readJournal` may put another file in
    // this place, and an earlier descriptor would go on writing to the one set aside.
    this.#journal ??= openSync(this.#journalPath, 'a', OWNER_ONLY);
    appendFileSync(this.#journal, `${JSON.stringify(message)}\n`);
  }

  clearMessages(): void {
    this.close();
    rmSync(this.#journalPath, { force: true });
  }

  close(): void {
    if (this.#journal !== undefined) closeSync(this.#journal);
    this.#journal = undefined;
  }

  #readTables(): Tables | undefined {
    if (!existsSync(this.#tablesPath)) return undefined;
    const text = readFileSync(this.#tablesPath, 'utf8');
    try {
      const saved: [string, [string, unknown][]][] = JSON.parse(text);
      // Text of the wrong shape, such as `{}`, throws here and is treated like text that doesn't
      // parse.
      return new Map(saved.map(([name, rows]) => [name, new Map(rows)]));
    } catch {
      this.#setAside(this.#tablesPath, 'cannot be read');
      return undefined;
    }
  }

  #readJournal(messages: MessageLog): void {
    if (!existsSync(this.#journalPath)) return;
    const journal = readFileSync(this.#journalPath);
    let soundBytes = 0;
    try {
      while (soundBytes < journal.length) {
        const lineEnd = journal.indexOf('\n', soundBytes);
        if (lineEnd < 0) throw new Error('unfinished line');
        // Offsets count bytes, not characters. A line break byte never occurs inside a longer
        // UTF-8 character, so the search can't split one.
        const message: StoredMessage = JSON.parse(journal.toString('utf8', soundBytes, lineEnd));
        if (!message.id || !message.roomKey || !message.payload) throw new Error('no message');
        // A changed message is a later line with the same sequence number and replaces the earlier
        // state. A gap in the sequence throws, which ends the replay.
        messages.restore(message);
        // Moves on only once a line is accepted: after lines of 40 and 50 bytes, breaks included,
        // it is 90.
        soundBytes = lineEnd + 1;
      }
    } catch {
      this.#setAside(this.#journalPath, `is broken after byte ${soundBytes} (the messages before it are kept)`);
      writeAtomically(this.#journalPath, journal.subarray(0, soundBytes));
    }
  }

  #setAside(path: string, reason: string): void {
    if (existsSync(path)) this.#log(`${path} ${reason}; it was set aside as ${setAside(path)}`);
  }
}
