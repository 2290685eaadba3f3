import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Message } from '@/imClient/records';
import { isRetryableCardActionError, resolveCardActionChannelId, submitCardAction } from '@/messages/cards/cardActions';
import { type CardInputs, validateCardInputs } from './cardInputs';
import { DOCS_DENY_REASON_INPUT_ID, deniedRequestOf, openDocsDenyReasonDialog } from './denyReason';

const SUBMIT_TIMEOUT_MS = 10_000;

/** A press on a submit action, whose inputs the renderer has found in order. */
export interface SubmitPress {
  id: string;
  data: unknown;
  readInputs(): CardInputs;
  /** Shows what is wrong with the inputs, which takes a moment, and answers whether nothing is. */
  check?(): Promise<boolean>;
}

type CardMessage = Pick<Message, 'messageID' | 'channel' | 'fromUID'>;

const COLLABORATORS = { send: submitCardAction, askForReason: openDocsDenyReasonDialog };

/**
 * The submissions of one drawing. The sender answers by editing the card, so a success changes nothing here: the
 * edit ends this drawing, or the timer gives it back to the user.
 */
export class CardSubmitVM extends ProviderListener {
  submitting = false;
  /** The service has all that was typed. */
  isSent = false;
  error?: 'inputTooLong' | 'inputTooLarge' | 'submitRetry' | 'submitFailed';
  /** By the request that is denied. Who denies it again, after a failure or in the card's next drawing, has the text. */
  reasons = new Map<string, string>();
  readonly #message: CardMessage;
  readonly #with: typeof COLLABORATORS;
  readonly #submission = new LatestAnswer();
  readonly #question = new LatestAnswer();
  #timer?: ReturnType<typeof setTimeout>;

  constructor(message: CardMessage, collaborators = COLLABORATORS) {
    super();
    this.#message = message;
    this.#with = collaborators;
  }

  /** What was typed is still to be sent. */
  get isOpen(): boolean {
    return !this.submitting && !this.isSent;
  }

  async submit({ id, data, readInputs, check }: SubmitPress): Promise<void> {
    if (this.submitting || !id.trim()) return;
    const inputs = readInputs();
    if (check && !(await this.#passes(check))) return;
    const denied = Object.hasOwn(inputs, DOCS_DENY_REASON_INPUT_ID) && deniedRequestOf(data);
    if (!denied) return this.#send(id, inputs);

    const request = JSON.stringify(denied);
    const complain = beginDeed('base.message.interactiveCard.denyDialog.cardChanged');
    const isCurrent = this.#question.begin();
    const reason = await this.#with.askForReason(denied, this.reasons.get(request));
    if (reason === null || this.submitting) return;
    this.reasons.set(request, reason);
    if (!isCurrent()) return complain();
    return this.#send(id, { ...inputs, [DOCS_DENY_REASON_INPUT_ID]: reason });
  }

  /** The drawing is gone for good: no answer to it counts any more. */
  dispose(): void {
    this.#submission.drop();
    this.#question.drop();
    clearTimeout(this.#timer);
  }

  async #passes(check: () => Promise<boolean>): Promise<boolean> {
    const isCurrent = this.#question.begin();
    this.submitting = true;
    this.notifyListener();
    const passes = await check();
    if (!isCurrent()) return false;
    this.#rest();
    return passes;
  }

  async #send(actionId: string, inputs: CardInputs): Promise<void> {
    const excess = validateCardInputs(inputs);
    if (excess) return this.#rest(excess === 'field-too-long' ? 'inputTooLong' : 'inputTooLarge');

    const { messageID: messageId, channel, fromUID } = this.#message;
    const { channelID, channelType } = channel;
    const channelId = resolveCardActionChannelId(channelType, channelID, fromUID, ZERuv.loginInfo.uid ?? '');
    this.submitting = true;
    this.error = undefined;
    this.#timer = setTimeout(() => this.#rest(), SUBMIT_TIMEOUT_MS);
    this.notifyListener();
    await this.#submission.run(
      () => this.#with.send({ messageId, channelId, channelType, actionId, inputs }),
      () => {
        this.isSent = true;
      },
      (failure) => this.#rest(isRetryableCardActionError(failure) ? 'submitRetry' : 'submitFailed'),
    );
  }

  #rest(error?: CardSubmitVM['error']): void {
    clearTimeout(this.#timer);
    this.submitting = false;
    this.error = error;
    this.notifyListener();
  }
}
