import {
  isBroadcastSentinelUid,
  MENTION_LABEL_AIS,
  MENTION_LABEL_HUMANS,
  MENTION_UID_AIS,
} from '@/im/message/mentions';
import { splitWrittenLinks } from '@/messages/clipboard/writtenLinks';

/** A draft holds each mention as "@[uid:name]", and the words of a link with its address. */
export function formatDraftPreview(draft = ''): string {
  const pieces = splitWrittenLinks(draft).map((piece) => (typeof piece === 'string' ? piece : piece.label));
  const preview = pieces.join('').replace(/@\[([^\]]{0,300})\]/g, (marker, inner: string) => {
    const colon = inner.indexOf(':');
    const [uid, name] = [inner.slice(0, colon), inner.slice(colon + 1)];
    if (colon <= 0 || !name) return marker;
    if (uid === MENTION_UID_AIS) return `@${MENTION_LABEL_AIS}`;
    return `@${isBroadcastSentinelUid(uid) ? MENTION_LABEL_HUMANS : name}`;
  });
  // What was only typed is broken by joiners, which nobody needs to see or copy.
  return preview.replaceAll('\u2060', '');
}
