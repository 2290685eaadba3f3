import { ZERuv } from '@/framework/app/ZERuv';
import type { ChannelRef } from '@/imClient/channelIds';
import { forgetDraft, keepDraft, keptDraft } from './keptDrafts';

/**
 * What is being typed, for the next page or form of its kind at the same place: a look elsewhere, a reload or an expired
 * session must not cost it.
 */
export class KeptInput<Input> {
  /** Made while the user and the space are still those of the page. */
  readonly key: string;

  constructor(kind: string, channel?: ChannelRef) {
    const place = [ZERuv.loginInfo.uid, ZERuv.shared.currentSpaceId, channel?.channelType, channel?.channelID];
    this.key = [kind, ...place].join(':');
  }

  read(): Input | undefined {
    const kept = keptDraft(this.key);
    return kept && JSON.parse(kept.draft);
  }

  keep(input: Input): void {
    keepDraft(this.key, { draft: JSON.stringify(input), replaces: '' });
  }

  forget(): void {
    forgetDraft(this.key);
  }
}
