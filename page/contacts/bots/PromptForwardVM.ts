import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { forwardPlainText } from '@/im/services/forwardService';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { SpaceDataVM } from '../lists/SpaceDataVM';
import { type BotEntry, fetchOwnedBots } from './botLists';

/** The user's own bots, and the sending of a prompt to one of them. */
export class PromptForwardVM extends SpaceDataVM<BotEntry[]> {
  forwarding = false;
  /** The text that is on its way. */
  forwarded?: string;

  readonly #givenSpaceId: string | undefined;
  readonly #send: typeof forwardPlainText;
  #chosenUid: string | undefined;

  /** Without a space of its own it follows the current one. */
  constructor(spaceId?: string, send = forwardPlainText) {
    super();
    this.#givenSpaceId = spaceId;
    this.#send = send;
  }

  /** The first bot, until the user chooses another. */
  get selected(): BotEntry | undefined {
    return this.data?.find(({ uid }) => uid === this.#chosenUid) ?? this.data?.[0];
  }

  get #spaceId(): string {
    return this.#givenSpaceId || ZERuv.shared.currentSpaceId;
  }

  protected fetch() {
    return fetchOwnedBots(this.#spaceId);
  }

  select(uid: string): void {
    this.#chosenUid = uid;
    this.notifyListener();
  }

  /** Answers the bot's uid once the text is on its way and the chat is open. */
  async forward(text: string): Promise<string | undefined> {
    const bot = this.selected;
    if (!bot || this.forwarding) return undefined;
    const channel = new Channel(bot.uid, CHANNEL_TYPE_PERSON);

    this.#setForwarding(true);
    const complain = beginDeed('base.promptForward.forwardFailed');
    const sent = await this.#send([channel], text, { spaceId: this.#spaceId || undefined }).then(
      ({ failedTargets }) => failedTargets === 0,
      () => false,
    );
    this.#setForwarding(false);

    if (!sent) {
      complain();
      return undefined;
    }
    this.forwarded = text;
    toast.success(t('base.promptForward.forwardSuccess', { values: { name: bot.name || bot.uid } }));
    ZERuv.endpoints.showConversation(channel);
    return bot.uid;
  }

  #setForwarding(forwarding: boolean): void {
    this.forwarding = forwarding;
    this.notifyListener();
  }
}
