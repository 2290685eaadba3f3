import { ZERuv } from '@/framework/app/ZERuv';
import { durableLocalStorage } from '@/framework/durable/durableStorage';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import {
  forgetDraft,
  type KeptDraft,
  keepDraft,
  keptDraft,
  keptDraftKeys,
  keptElsewhere,
} from '@/framework/leaving/kept/keptDrafts';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { ConversationAction, type ConversationExtra, type ImConversation } from '@/imClient/records';
import { draftIn, hasMoreThanService, type OwnDrafts, withAnswer } from './whichDraft';

type DraftAnswer = Pick<ConversationExtra, 'draft' | 'version'>;

/** The service's word, if it has said one: of a chat that a message brings back into the list, it still has to tell. */
export function answeredDraft(extra: DraftAnswer | undefined): string | undefined {
  return extra?.draft || (extra?.version ? '' : undefined);
}

/** Where this computer keeps a chat's drafts. Made while the user and the space are still those of the page. */
export class OwnDraftsRecord {
  readonly space: string;
  /** What was begun in this window while another draft stood elsewhere. */
  readonly beside: KeptInput<string>;
  readonly #key: string;

  constructor(channel: ChannelRef) {
    const { channelID, channelType } = channel;
    this.beside = new KeptInput('chat', channel);
    this.space = channelType === CHANNEL_TYPE_PERSON ? ZERuv.shared.currentSpaceId : '';
    this.#key = `${ZERuv.loginInfo.uid}/${channelID}:${channelType}`;
  }

  /** Nothing when the service knows all. */
  read(): OwnDrafts | undefined {
    return keptDraft<OwnDrafts>(this.#key, durableLocalStorage);
  }

  /** What the chat opens with in this window. */
  shown(extra: DraftAnswer | undefined): string {
    return this.beside.read() ?? draftIn(withAnswer(this.read(), answeredDraft(extra)), this.space);
  }

  /** What another window has just made of it, or has forgotten since the service has it. */
  writtenBy(event: StorageEvent): OwnDrafts | undefined {
    return keptElsewhere<OwnDrafts>(this.#key, event);
  }

  keep(own: OwnDrafts | undefined): void {
    if (own) keepDraft(this.#key, own, durableLocalStorage);
    else forgetDraft(this.#key, durableLocalStorage);
  }
}

/** Whether a sign-out would erase a text that lies nowhere else. */
export function hasDraftsHereOnly(uid: string): boolean {
  return keptDraftKeys(uid, durableLocalStorage).some((key) => {
    // Replies lie there too.
    const kept = keptDraft<Partial<OwnDrafts>>(key, durableLocalStorage);
    return hasMoreThanService({ texts: {}, space: '', ...kept });
  });
}

/** Those of an earlier version, which kept one text for each chat in each space. */
export function adoptEarlierDrafts(uid: string): void {
  for (const key of keptDraftKeys(uid, durableLocalStorage)) {
    const [, space = '', chat, ...more] = key.split('/');
    const { draft, replaces = '' } = keptDraft<Partial<KeptDraft>>(key, durableLocalStorage) ?? {};
    // Replies lie one level deeper.
    if (!chat || more.length > 0 || draft === undefined) continue;
    const own = chat.endsWith(`:${CHANNEL_TYPE_PERSON}`) ? space : '';
    const adopted = `${uid}/${chat}`;
    if (!keptDraft(adopted, durableLocalStorage)) {
      keepDraft(
        adopted,
        { texts: { [own]: draft }, known: [replaces], space: own } satisfies OwnDrafts,
        durableLocalStorage,
      );
    }
    forgetDraft(key, durableLocalStorage);
  }
}

/** The draft that the chat would open with in the current space. */
export function draftOf({ channel, remoteExtra }: Pick<ImConversation, 'channel' | 'remoteExtra'>): string {
  return new OwnDraftsRecord(channel).shown(remoteExtra);
}

/** For a chat that is about to leave the list, with which goes all that the service has told of its draft. */
export function keepOwnDraft({ channel, remoteExtra }: Pick<ImConversation, 'channel' | 'remoteExtra'>): void {
  const record = new OwnDraftsRecord(channel);
  const [own, answer] = [record.read(), answeredDraft(remoteExtra)];
  if (own || answer) record.keep(withAnswer(own, answer));
}

/** The service announces later what it was told there, which would seem to be another device's until then. */
export function followOtherWindows(event: StorageEvent): void {
  const { conversationManager } = currentImRuntime();
  for (const conversation of conversationManager.conversations) {
    const own = new OwnDraftsRecord(conversation.channel).writtenBy(event);
    if (!own) continue;
    conversation.remoteExtra.draft = own.known.at(-1) ?? '';
    conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }
}
