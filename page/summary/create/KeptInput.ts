import { forgetDraft, keepDraft, keptDraft } from '@/conversation/drafts/keptDrafts';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ChannelRef } from '@/imClient/channelIds';

/**
 * What is being typed, for the next page of its kind at the same place: a look at another summary, a reload or an
 * expired session must not cost it.
 */
export class KeptInput<Input> {
  /** Made while the user and the space are still those of the page. */
  readonly #key: string;

  constructor(kind: 'topic' | 'agent' | 'workbench', channel: ChannelRef | undefined) {
    const place = [ZERuv.loginInfo.uid, ZERuv.shared.currentSpaceId, channel?.channelType, channel?.channelID];
    this.#key = ['summary', kind, ...place].join(':');
  }

  read(): Input | undefined {
    const kept = keptDraft(this.#key);
    return kept && JSON.parse(kept.draft);
  }

  keep(input: Input): void {
    keepDraft(this.#key, { draft: JSON.stringify(input), replaces: '' });
  }

  forget(): void {
    forgetDraft(this.#key);
  }
}
