// What a reload or a closed panel must not lose: which conversation belongs to a place, and what was begun there.

import type { ChannelRef } from '@/imClient/channelIds';
import { KeptRequest } from '../../service/KeptRequest';
import { keepConversation, takeConversation, WORKBENCH_KEY } from '../../service/leftConversations';
import type { SummaryWorkbenchModel, SummaryWorkbenchScope } from '../protocol/records';

interface Place {
  uid: string;
  spaceId: string;
  /** The chat from which the workbench was opened. */
  channel?: ChannelRef;
  /** A summary is refined in a new conversation each time, so only what is unsent comes back. */
  refinedTaskId?: number;
}

type Choice = Partial<Pick<SummaryWorkbenchModel, 'scope' | 'scopeVersion'>>;

/** With what was chosen since its last message. */
interface Conversation extends Choice {
  sessionId: string;
}

export class ConversationMemory {
  /** To go on with, as the page opens. */
  readonly sessionId?: string;
  /** Unsent, like the scope that was chosen for it. */
  readonly text: string;
  readonly scope?: SummaryWorkbenchScope;
  /** Of what was chosen without a text. */
  readonly scopeVersion?: number;

  readonly #key?: string;
  readonly #kept: KeptRequest<{ text: string; scope: SummaryWorkbenchScope }>;
  #conversation: Conversation;

  constructor({ uid, spaceId, channel, refinedTaskId }: Place) {
    const parts = [uid, spaceId, ...(channel ? [channel.channelID, 'type', channel.channelType] : ['global'])];
    if (!refinedTaskId) this.#key = WORKBENCH_KEY + parts.map(encodeURIComponent).join(':');
    this.#kept = new KeptRequest(['summary:workbench', refinedTaskId].filter(Boolean).join(':'), channel);
    const { text = '', scope } = this.#kept.read();
    this.#conversation = this.#key ? takeConversation<Conversation>(this.#key) : { sessionId: '' };
    this.text = text;
    this.sessionId = this.#conversation.sessionId || undefined;
    // What was chosen without a text is meant for its own conversation.
    this.scope = text || !this.sessionId ? scope : this.#conversation.scope;
    this.scopeVersion = this.#conversation.scopeVersion;
  }

  readonly keepSession = (sessionId = ''): void => this.#keepConversation({ ...this.#conversation, sessionId });

  keep(text: string, { scope, scopeVersion }: Choice = {}): void {
    const { sessionId } = this.#conversation;
    if (scope && (text || !sessionId)) this.#kept.keep({ text, scope });
    else this.#kept.forget();
    if (scope !== this.#conversation.scope) this.#keepConversation({ sessionId, scope, scopeVersion });
  }

  #keepConversation(conversation: Conversation): void {
    if (!this.#key) return;
    this.#conversation = conversation;
    keepConversation(this.#key, conversation.sessionId ? conversation : undefined);
  }
}
