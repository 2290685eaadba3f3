import {
  isBroadcastSentinelUid,
  MENTION_LABEL_AIS,
  MENTION_LABEL_HUMANS,
  MENTION_UID_AIS,
} from '@/im/message/mentions';

/** A draft holds each mention as "@[uid:name]". */
export function formatDraftPreview(draft = ''): string {
  return draft.replace(/@\[([^\]]{0,300})\]/g, (marker, inner: string) => {
    const colon = inner.indexOf(':');
    const [uid, name] = [inner.slice(0, colon), inner.slice(colon + 1)];
    if (colon <= 0 || !name) return marker;
    if (uid === MENTION_UID_AIS) return `@${MENTION_LABEL_AIS}`;
    return `@${isBroadcastSentinelUid(uid) ? MENTION_LABEL_HUMANS : name}`;
  });
}
