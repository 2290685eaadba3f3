import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Attachment, ComposerTopAttachment } from '../../contracts';
import { revokePreviews } from '../../recovery/previews';
import { RestoredPrefix } from '../attempts/restoredPrefix';
import { arrivalOf } from './standIn';

/**
 * The files of one composer: pictures within the text, and the strip above it. It owns their preview addresses.
 * What a send takes is the send's until it is put back, so emptying the store never touches it.
 */
export class AttachmentStore extends ProviderListener {
  /** Also those whose node was deleted, since undoing brings the node back. */
  readonly #inline = new Map<string, Attachment>();
  readonly #restored = new RestoredPrefix<ComposerTopAttachment>((a, b) => a.id === b.id);
  readonly #onArrival: (id: string, file: File | undefined) => void;
  #top: readonly ComposerTopAttachment[] = [];

  /** Told of a file that has been fetched, or could not be, while its stand-in lies here. */
  constructor(onArrival: (id: string, file: File | undefined) => void) {
    super();
    this.#onArrival = onArrival;
  }

  get top(): readonly ComposerTopAttachment[] {
    return this.#top;
  }

  inline(id: string): Attachment | undefined {
    return this.#inline.get(id);
  }

  addInline(attachment: Attachment): void {
    this.#inline.set(attachment.id, attachment);
    void this.#awaitFile(attachment);
  }

  hasTop(id: string): boolean {
    return this.#top.some((item) => item.id === id);
  }

  appendTop(item: ComposerTopAttachment): void {
    this.#setTop([...this.#top, item]);
    void this.#awaitFile(item);
  }

  /** An item that has gone stays gone. */
  updateTop(id: string, changes: Partial<ComposerTopAttachment>): void {
    if (this.hasTop(id)) this.#setTop(this.#top.map((item) => (item.id === id ? { ...item, ...changes } : item)));
  }

  removeTop(id: string): void {
    revokePreviews(this.#top.filter((item) => item.id === id));
    this.#setTop(this.#top.filter((item) => item.id !== id));
  }

  /** Hands the strip and the named pictures over to a send. */
  take(inlineIds: readonly string[]): { inlineAttachments: Attachment[]; topAttachments: ComposerTopAttachment[] } {
    const inlineAttachments = inlineIds.flatMap((id) => this.#inline.get(id) ?? []);
    const topAttachments = [...this.#top];
    for (const id of inlineIds) this.#inline.delete(id);
    this.#restored.reset();
    this.#setTop([]);
    return { inlineAttachments, topAttachments };
  }

  restore(inline: readonly Attachment[], top: readonly ComposerTopAttachment[]): void {
    for (const attachment of inline) this.addInline(attachment);
    const returning = top.filter(({ id }) => !this.hasTop(id));
    this.#setTop(this.#top.toSpliced(this.#restored.place(this.#top, returning), 0, ...returning));
    for (const item of returning) void this.#awaitFile(item);
  }

  clear(): void {
    revokePreviews([...this.#inline.values(), ...this.#top]);
    this.#inline.clear();
    this.#setTop([]);
  }

  async #awaitFile({ id, file }: Attachment): Promise<void> {
    const arrival = arrivalOf(file);
    if (!arrival) return;
    const arrived = await arrival;
    if (this.#inline.has(id) || this.hasTop(id)) this.#onArrival(id, arrived);
  }

  #setTop(top: readonly ComposerTopAttachment[]): void {
    this.#top = top;
    this.notifyListener();
  }
}
