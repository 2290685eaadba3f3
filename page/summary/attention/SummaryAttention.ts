import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { getSessionSid } from '@/framework/session/sessionScope';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { isJsonObject } from '@/imClient/frames';
import type { Message } from '@/imClient/records';
import { AttentionLeader } from './AttentionLeader';
import { AttentionPoll } from './AttentionPoll';
import {
  type AttentionSample,
  attentionPublisher,
  readSummaryAttentionCount,
  refreshSummaryAttentionBadge,
} from './attentionCount';
import { acceptRemoteAttentionCount, clearSummaryAttentionBadge, getSummaryAttentionBadge } from './badge';

const REFRESH_PAUSE_MS = 800;

/** What one window has read, for the others of its login. */
interface AttentionMessage extends AttentionSample {
  type: 'attention-count';
  spaceId: string;
  userId: string;
}

/**
 * Keeps the menu's number right. One window of a login polls for all. Besides, each visible window asks for itself when
 * something has happened that may have changed the number.
 */
export class SummaryAttention {
  readonly #poll = new AttentionPoll(async () => {
    const sample = await readSummaryAttentionCount();
    return sample?.count ?? getSummaryAttentionBadge();
  });
  readonly #leader: AttentionLeader;
  readonly #channel: BroadcastChannel;
  #refresh?: { dueAt: number; timer: ReturnType<typeof setTimeout> };

  constructor(scopeId = getSessionSid()) {
    this.#channel = new BroadcastChannel(['zuno:summary-attention', scopeId].filter(Boolean).join(':'));
    this.#leader = new AttentionLeader({ scopeId, onChange: (leads) => this.#lead(leads) });
  }

  /** It lasts as long as the page. */
  start(): void {
    attentionPublisher.publish = this.#publish;
    this.#channel.addEventListener('message', this.#receive);

    const enterSpace = () => {
      clearSummaryAttentionBadge();
      this.#refreshWithin(0);
    };
    subscribeSpaceEntered(enterSpace);
    subscribeBus('space-ready', enterSpace);
    subscribeBus('vz:auth-state-changed', enterSpace);
    subscribeBus('vz:active-menu-changed', () => this.#poll.wake());

    const catchUp = () => document.visibilityState === 'visible' && this.#refreshWithin(REFRESH_PAUSE_MS);
    document.addEventListener('visibilitychange', catchUp);
    window.addEventListener('focus', () => {
      catchUp();
      this.#poll.wake();
    });
    currentImRuntime().chatManager.addMessageListener((message) => isAboutSummaries(message) && catchUp());
    subscribeBus('vz:outdated', catchUp);

    void refreshSummaryAttentionBadge();
    this.#leader.start();
  }

  /** A new leader asks at once: nobody knows for how long there was none. */
  #lead(leads: boolean): void {
    if (leads) {
      this.#poll.start();
      this.#poll.wake();
    } else {
      this.#poll.stop();
    }
  }

  /** Several reasons at once make one request. */
  #refreshWithin(delayMs: number): void {
    const dueAt = Date.now() + delayMs;
    if (this.#refresh && this.#refresh.dueAt <= dueAt) return;
    clearTimeout(this.#refresh?.timer);
    const timer = setTimeout(() => {
      this.#refresh = undefined;
      void refreshSummaryAttentionBadge();
    }, delayMs);
    this.#refresh = { dueAt, timer };
  }

  readonly #publish = (sample: AttentionSample): void => {
    const message: AttentionMessage = {
      type: 'attention-count',
      ...sample,
      spaceId: ZERuv.shared.currentSpaceId,
      userId: ZERuv.loginInfo.uid,
    };
    this.#channel.postMessage(message);
  };

  readonly #receive = ({ data }: MessageEvent<AttentionMessage>): void => {
    if (!isJsonObject(data) || data.type !== 'attention-count') return;
    const { userId, spaceId, count, sampleAt } = data;
    if (userId !== ZERuv.loginInfo.uid || spaceId !== ZERuv.shared.currentSpaceId) return;
    if (Number.isFinite(count) && Number.isFinite(sampleAt)) acceptRemoteAttentionCount(count, sampleAt);
  };
}

function isAboutSummaries({ contentType }: Message): boolean {
  return contentType === MessageContentTypeConst.summaryNotify || contentType === MessageContentTypeConst.summaryTip;
}
