import type { ReactNode } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { LetterAvatar } from '@/framework/controls/LetterAvatar';
import { Tag } from '@/framework/controls/Tag';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { SummaryCitation, SummaryContextMessage } from '../service/records';
import { parseBackendTime } from '../service/times';
import { JumpLink } from './JumpLink';
import { mergeGroupMessages } from './mergeMessages';
import { PersonName } from './PersonName';

export interface Cited {
  citation: SummaryCitation;
  /** The number on its badge. */
  shownNumber: number;
}

const MAX_PREVIEWED = 3;

/** A glance at what is cited. */
export function CitationPreview({ cited }: { cited: readonly Cited[] }) {
  return cited.slice(0, MAX_PREVIEWED).map(({ citation }, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a badge may name one citation twice
    <div key={place} className="vz-citation-card__message">
      <div className="vz-citation-card__head">
        <b>
          <PersonName uid={citation.sender_uid} recorded={citation.sender} />
        </b>
        <SentAt time={citation.sent_at} />
      </div>
      <Source citation={citation} />
      <DocumentLocation citation={citation} />
      <p className="vz-citation-card__text">{citation.content}</p>
    </div>
  ));
}

function Source({ citation: { source } }: { citation: SummaryCitation }) {
  const { t } = useI18n();
  return source ? (
    <p className="vz-citation-card__hint">{t('summary.citation.source', { values: { source } })}</p>
  ) : null;
}

function DocumentLocation({ citation }: { citation: SummaryCitation }) {
  const { t } = useI18n();
  if (!citation.document_id) return null;
  const values = { version: citation.document_version ?? '-', chunk: citation.document_chunk ?? '-' };
  return <p className="vz-citation-card__hint">{t('summary.citation.documentLocation', { values })}</p>;
}

/** What is cited among its neighbours, with the way to the original. */
export function PinnedCitations({ cited, onLeave }: { cited: readonly Cited[]; onLeave(): void }) {
  const { t } = useI18n();
  const citations = cited.map(({ citation }) => citation);
  const [first] = citations;
  const messages = mergeGroupMessages(citations);
  const hasManySources = new Set(messages.map(({ place }) => place)).size > 1;
  const nameOf = ({ source }: { source?: string }) => source || t('summary.citation.sourceDefault');
  const isSingle = citations.length === 1;

  return (
    <>
      <div className="vz-citation-card__head">
        <CutText className="vz-citation-card__title">
          {hasManySources ? t('summary.citation.multipleSources') : nameOf(first ?? {})}
        </CutText>
        {isSingle && first && <SentAt time={first.sent_at} />}
      </div>
      {isSingle && first && <DocumentLocation citation={first} />}
      <hr className="vz-citation-card__rule" />
      {messages.map((message, place) => {
        const own = cited.find(({ citation }) => citation === message.citation);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list belongs to one card and never changes
          <div key={place} className="vz-citation-card__message" data-neighbour={own ? undefined : ''}>
            <MessageHeader message={message}>
              {own && <Tag>{t('summary.citation.referenceTag', { values: { index: own.shownNumber } })}</Tag>}
              <SentAt time={message.sent_at} />
              {own && <JumpLink citation={own.citation} onLeave={onLeave} />}
            </MessageHeader>
            {hasManySources && (
              <p className="vz-citation-card__hint">
                {t('summary.citation.source', { values: { source: nameOf(message) } })}
              </p>
            )}
            <p className="vz-citation-card__text">{message.content}</p>
          </div>
        );
      })}
    </>
  );
}

function MessageHeader({
  message: { sender, sender_uid },
  children,
}: {
  message: SummaryContextMessage;
  children: ReactNode;
}) {
  return (
    <div className="vz-citation-card__sender">
      <MessageAvatar name={sender} uid={sender_uid} />
      <b>
        <PersonName uid={sender_uid} recorded={sender} />
      </b>
      {children}
    </div>
  );
}

export function MessageAvatar({ name, uid }: { name: string; uid?: string }) {
  if (!uid) return <LetterAvatar name={name} size={20} />;
  return <VZAvatar channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} size={20} />;
}

function SentAt({ time }: { time: string }) {
  const { format } = useI18n();
  const date = parseBackendTime(time);
  const options = { month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit' } as const;
  return <time className="vz-citation-card__time">{date ? format.dateTime(date, options) : time}</time>;
}
