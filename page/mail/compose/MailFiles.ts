import { generateUUID } from '@/framework/app/deviceIdentity';
import type { MailService } from '../gateway/mailService';
import type { MailAttachment, MailMessage, OutgoingAttachment } from '../gateway/records';

const UNKNOWN_TYPE = 'application/octet-stream';

/** Why a file has no content yet. One that has failed can be loaded again, a lost one only the user can attach again. */
const GAPS = ['loading', 'failed', 'lost'] as const;
export type FileGap = (typeof GAPS)[number];

/** One that the user has attached has no part in the draft. */
export interface MailFile extends MailAttachment {
  /** Tells it from others of its name. */
  id: string;
  gap?: FileGap;
}

/** What the user has done to the files of the draft. */
export interface FileChanges {
  added: readonly MailFile[];
  /** By their place in the draft, whose parts have other ids after each update. */
  removed: readonly { filename: string; place: number }[];
}

/** The files of a mail that is being written. Each is listed as soon as it is known. */
export class MailFiles {
  list: readonly MailFile[] = [];
  /** Those that the draft has. */
  #stored: readonly MailFile[] = [];
  /** In Base64. They last no longer than the composer. */
  readonly #contents = new WeakMap<MailFile, string>();

  constructor(draft: MailMessage | undefined, { added, removed }: FileChanges = { added: [], removed: [] }) {
    this.#follow(draft, { added: added.map((file) => ({ ...file, gap: 'lost' })), removed });
  }

  /** The mail can't go out until there is none. */
  get gap(): FileGap | undefined {
    return GAPS.find((gap) => this.list.some((file) => file.gap === gap));
  }

  get changes(): FileChanges {
    const [list, stored] = [this.list, this.#stored];
    return {
      added: list.filter((file) => !stored.includes(file)),
      removed: stored.flatMap((file, place) => (list.includes(file) ? [] : { filename: file.filename, place })),
    };
  }

  get outgoing(): OutgoingAttachment[] {
    return this.list.map((file) => {
      const { filename, contentType } = file;
      return { filename, contentType, content: this.#contents.get(file) ?? '' };
    });
  }

  /** Each takes the place of a lost one of its name. */
  async add(files: readonly File[]): Promise<void> {
    const add = async (file: File) => {
      const { name: filename, type: contentType, size } = file;
      const added: MailFile = { id: generateUUID(), partId: '', filename, contentType, size, gap: 'loading' };
      const lost = this.list.find((each) => each.gap === 'lost' && each.filename === filename);
      this.list = [...this.list.filter((each) => each !== lost), added];
      await this.#fill(added, file).catch(() => {
        added.gap = 'lost';
      });
    };
    await Promise.all(files.map(add));
  }

  remove(file: MailFile): void {
    this.list = this.list.filter((each) => each !== file);
  }

  /** Loads what the draft has and the page hasn't. Rejects when some of it is still missing. */
  async load(gateway: typeof MailService, mailboxContextId: string, draftId: string): Promise<void> {
    const missing = () => this.list.filter(({ gap, partId }) => gap && partId);
    for (const file of missing()) file.gap = 'loading';
    try {
      // A file is known by its place in the draft, where another window may have put another one by now.
      this.#follow(await gateway.getMessage(mailboxContextId, draftId));
      const load = async (file: MailFile) =>
        this.#fill(file, await gateway.downloadAttachment(mailboxContextId, draftId, file));
      const loads = await Promise.allSettled(missing().map(load));
      for (const each of loads) if (each.status === 'rejected') throw each.reason;
    } finally {
      for (const file of missing()) file.gap = 'failed';
    }
  }

  /** The draft has just these now. */
  settle(): void {
    this.#stored = this.list;
  }

  /** Does to the files that the draft has now what the user did to the earlier ones. */
  #follow(draft: MailMessage | undefined, { added, removed } = this.changes): void {
    const stored = (draft?.attachments ?? []).map((part): MailFile => {
      // The time tells it from one that another window has put in its place.
      const id = JSON.stringify([draft?.receivedAt, part]);
      return this.#stored.find((known) => known.id === id) ?? { ...part, id, gap: 'loading' };
    });
    const gone = removed.map(({ filename, place }) =>
      [stored[place], ...stored].find((file) => file?.filename === filename),
    );
    this.#stored = stored;
    this.list = [...stored.filter((file) => !gone.includes(file)), ...added];
  }

  async #fill(file: MailFile, blob: Blob): Promise<void> {
    this.#contents.set(file, await readBase64(blob));
    const contentType = file.contentType || blob.type || UNKNOWN_TYPE;
    Object.assign(file, { contentType, size: blob.size, gap: undefined });
  }
}

/** The browser encodes a file beside the page's own thread, but gives it as a data address only. */
function readBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => {
      // It is empty where a file is too large for a text.
      const [, content = ''] = String(reader.result).split(',');
      if (content || blob.size === 0) resolve(content);
      else reject(new Error('File too large'));
    };
    reader.onerror = () => reject(reader.error ?? new Error('File read failed'));
    reader.readAsDataURL(blob);
  });
}
