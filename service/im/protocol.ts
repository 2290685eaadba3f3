import { isJsonObject } from '@/imClient/frames';

export const ContentType = {
  text: 1,
  image: 2,
  gif: 3,
  voice: 4,
  video: 5,
  location: 6,
  contactCard: 7,
  file: 8,
  forwardedHistory: 11,
  sticker: 12,
  emojiSticker: 13,
  richText: 14,
  summaryCard: 15,
  spaceInvitation: 16,
  interactiveCard: 17,
  documentCard: 18,
  screenshotTaken: 20,
  summaryMade: 21,
  encrypted: 98,
  membersAdded: 1002,
  membersRemoved: 1003,
  groupChanged: 1005,
  newOwner: 1008,
  joinRequest: 1009,
  threadCreated: 1100,
  summaryTip: 2000,
} as const;

/** Notices come from the service alone. The last of their range, 2000, is the summary tip, which clients send. */
export const isNoticeType = (type: unknown) => numberOf(type) >= 1000 && numberOf(type) < 2000;

export const isCallSignalType = (type: unknown) => numberOf(type) >= 9989 && numberOf(type) <= 9999;

// For values from outside: `Number` and `String` throw on an object such as {"toString": 1}.
export const numberOf = (value: unknown) => (typeof value === 'object' ? Number.NaN : Number(value));
export const textOf = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''));

const MAX_PAYLOAD_DEPTH = 64;

/** A payload that can be parsed but not encoded again would fail every page of its channel, for everybody. */
export function isStorablePayload(value: unknown): value is Record<string, unknown> {
  return isJsonObject(value) && typeof value.type !== 'object' && nestsWithin(value, MAX_PAYLOAD_DEPTH);
}

export function nestsWithin(value: unknown, depth: number): boolean {
  if (typeof value !== 'object' || value === null) return true;
  return depth > 0 && Object.values(value).every((inner) => nestsWithin(inner, depth - 1));
}

/** The object that a JSON text holds; nothing if it holds anything else or is no JSON. */
export function parseRecord(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return isJsonObject(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
