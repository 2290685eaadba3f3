/*
 * Chooses where a citation card's link leads and draws it as a button. A document id wins over a
 * chat, and a citation with neither a document nor a complete chat position draws nothing. Both
 * click handlers call onLeave before they open the target.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { useI18n } from '@/framework/text/I18nProvider';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { useSummaryMessaging } from '../port/SummaryMessagingContext';
import type { SummaryCitation } from '../service/records';
import { openCitedDocument } from './documentOpener';

/** Leads to the cited message in its chat, or to the document; nothing where the service doesn't say which. */
export function JumpLink({ citation, onLeave }: { citation: SummaryCitation; onLeave(): void }) {
  const { t } = useI18n();
  const messaging = useSummaryMessaging();
  const { document_id, channel_id, channel_type, message_seq } = citation;

  if (document_id) {
    const open = () => {
      // Nothing is awaited before the opener is called, so it still runs within the click.
      onLeave();
      void openCitedDocument(document_id);
    };
    return <Jump onClick={open}>{t('summary.citation.openDocument')}</Jump>;
  }
  // A message_seq of 0 counts as missing, whereas a channel_type of 0 passes and is opened as a
  // group.
  if (!channel_id || !message_seq || channel_type === undefined) return null;

  const openChat = () => {
    Zoz.shared.track('smart_summary_reference_jumped');
    onLeave();
    const type = resolveChannelType(channel_type);
    // The lookup of the current user is inside the try as well, so an error thrown there is logged
    // too.
    try {
      const chat = type === CHANNEL_TYPE_PERSON ? otherPerson(channel_id, messaging.getCurrentUser().uid) : channel_id;
      messaging.openConversation(chat, type, message_seq);
    } catch (error) {
      console.warn('[CitationBadge] failed to open conversation', error);
    }
  };
  return <Jump onClick={openChat}>{t('summary.citation.jumpToOriginal')}</Jump>;
}

function Jump({ onClick, children }: { onClick(): void; children: string }) {
  return (
    <button type="button" className="vz-citation-card__jump" onClick={onClick}>
      {children}
    </button>
  );
}

function resolveChannelType(type: number | undefined): number {
  return type === CHANNEL_TYPE_PERSON || type === CHANNEL_TYPE_THREAD ? type : CHANNEL_TYPE_GROUP;
}

/** A person chat is named by both its people, "ann@bo", and opened by the other one. */
export function otherPerson(channelId: string, ownUid: string): string {
  if (!channelId.includes('@')) return channelId;
  // For "ann@bo" and own uid "ann" this gives "bo". If both halves are the viewer's own, nothing
  // is found and the whole id is returned.
  return channelId.split('@').find((uid) => uid !== ownUid) ?? channelId;
}
