/*
 * Turns a group of citations into one list of messages for display. Each citation is spread into
 * its context and its own message, duplicates are dropped by key, and the rest is sorted by chat
 * and then by position.
 */
import type { SummaryCitation, SummaryContextMessage } from '../service/records';
import { parseBackendTime } from '../service/times';

export interface MergedMessage extends SummaryContextMessage {
  /** The chat that it comes from. */
  place: string;
  source: string;
  /** The citation whose own message it is. */
  citation?: SummaryCitation;
}

/**
 * The same channel under two source names counts as two places; a missing field counts as empty.
 */
const placeOf = ({ channel_id, source }: SummaryCitation) => JSON.stringify([channel_id ?? '', source ?? '']);

/** The cited messages with their neighbours, chat by chat in their order, each once. */
export function mergeGroupMessages(citations: readonly SummaryCitation[]): MergedMessage[] {
  const places = [...new Set(citations.map(placeOf))];
  const messages = new Map<string, MergedMessage>();
  for (const message of citations.flatMap(toMessages)) {
    const { place, message_seq, sender, content, sent_at } = message;
    // Without a sequence number, a message is recognised by its place, sender, text and time
    // together.
    const key = JSON.stringify(message_seq === undefined ? [place, sender, content, sent_at] : [place, message_seq]);
    const known = messages.get(key);
    // The first copy stays unless a later one carries a citation and it doesn't, so a cited
    // message never loses its mark to a neighbour.
    if (!known || (message.citation && !known.citation)) messages.set(key, message);
  }
  return [...messages.values()].sort(
    (a, b) => places.indexOf(a.place) - places.indexOf(b.place) || compareInPlace(a, b),
  );
}

function toMessages(citation: SummaryCitation): MergedMessage[] {
  const { source, context_before = [], context_after = [] } = citation;
  const place = placeOf(citation);
  const toNeighbour = (message: SummaryContextMessage) => ({ ...message, place, source });
  const { sender, sender_uid, content, sent_at, message_seq } = citation;
  const cited = { sender, sender_uid, content, sent_at, message_seq, place, source, citation };
  return [...context_before.map(toNeighbour), cited, ...context_after.map(toNeighbour)];
}

function compareInPlace(a: MergedMessage, b: MergedMessage): number {
  if (a.message_seq !== undefined && b.message_seq !== undefined) return a.message_seq - b.message_seq;
  // If either time can't be read, the result is 0, and the stable sort keeps the two as they
  // arrived.
  const [timeA, timeB] = [a, b].map(({ sent_at }) => parseBackendTime(sent_at)?.getTime());
  return timeA === undefined || timeB === undefined ? 0 : timeA - timeB;
}
