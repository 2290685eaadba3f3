import { MessageContent } from '@/imClient/contents';

/** Negative, because the client places these among the loaded messages itself and never sends or stores them. */
const SeparatorContentType = { time: -1, historySplit: -3 } as const;

/** The line with the date before a day's first message. */
export class TimeContent extends MessageContent {
  /** Seconds since the epoch. */
  readonly timestamp: number;

  constructor(timestamp: number) {
    super();
    this.timestamp = timestamp;
  }

  override get contentType(): number {
    return SeparatorContentType.time;
  }
}

/** The line between the messages that were read before and the new ones. */
export class HistorySplitContent extends MessageContent {
  override get contentType(): number {
    return SeparatorContentType.historySplit;
  }
}
