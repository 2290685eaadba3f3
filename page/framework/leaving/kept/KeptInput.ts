import type { ChannelRef } from '@/imClient/channelIds';
import { ZERuv } from '../../app/ZERuv';
import { ListenerList } from '../../registry/listenerList';
import { forgetDraft, keepDraft, keptDraft } from './keptDrafts';

/** Tells that an input has got through. */
export const inputSaved = new ListenerList<[kept: KeptInput<unknown>, input: unknown]>();

/** By key and input. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * What is being typed, for the next page or form of its kind at the same place: a look elsewhere, a reload or an expired
 * session must not cost it.
 */
export class KeptInput<Input> {
  /** Made while the user and the space are still those of the page. */
  readonly key: string;
  isSaving = false;

  constructor(kind: string, channel?: ChannelRef) {
    const place = [ZERuv.loginInfo.uid, ZERuv.shared.currentSpaceId, channel?.channelType, channel?.channelID];
    this.key = this.chooseKey([kind, ...place].join(':'));
  }

  /** For places that may have several inputs. */
  protected chooseKey(place: string): string {
    return place;
  }

  read(): Input | undefined {
    const kept = keptDraft(this.key);
    return kept && JSON.parse(kept.draft);
  }

  /** Something else is stored now than what the input was to replace. */
  isOutdated(stored: string): boolean {
    const kept = keptDraft(this.key);
    return kept !== undefined && ![kept.replaces, JSON.parse(kept.draft)].includes(stored);
  }

  /** For a form that opens, and from then on has it. */
  take(): Input | undefined {
    const input = this.read();
    this.forget();
    return input;
  }

  keep(input: Input): void {
    this.keepOver(input, '');
  }

  /** `replaces` is what the service has, for those who will ask whether the input `isOutdated`. */
  keepOver(input: Input, replaces: string): void {
    keepDraft(this.key, { draft: JSON.stringify(input), replaces });
  }

  forget(): void {
    forgetDraft(this.key);
  }

  /** A form that has closed since has sent it, and the service hasn't answered yet. */
  isUnderWay(input: Input): boolean {
    return underWay.has(this.#nameOf(input));
  }

  /**
   * Runs a save, which rejects or answers false when it fails. Its form may close meanwhile and keep the input, and is
   * rid of it only here. The next form may have opened with it by then, and doesn't send it again, unless `others` differ,
   * which are saved with it.
   */
  async save<Outcome>(input: Input, send: () => Promise<Outcome>, others?: unknown): Promise<Outcome> {
    const name = this.#nameOf(input, others);
    const sent = (underWay.get(name) as Promise<Outcome> | undefined) ?? send();
    underWay.set(name, sent);
    this.isSaving = true;
    try {
      const outcome = await sent;
      if (outcome !== false) this.#onSaved(input);
      return outcome;
    } finally {
      underWay.delete(name);
      this.isSaving = false;
    }
  }

  #nameOf(input: Input, others?: unknown): string {
    return this.key + JSON.stringify([input, others]);
  }

  /** The next form may have opened with it already, or have closed with another. */
  #onSaved(input: Input): void {
    if (JSON.stringify(this.read()) === JSON.stringify(input)) this.forget();
    inputSaved.call(this, input);
  }
}
