/*
 * Draws one mail as a card: people and time on top, then the text, then the attachments. The head
 * and the attachment list use `message`, which may be only the list's summary, while the text
 * waits for `vm.current`, the fully loaded mail. So the card can show at once and fill in its body
 * later. Downloads run through the view model, whose `downloadingPartId` is shared by the
 * attachment buttons.
 */
import { Paperclip } from 'lucide-react';
import { useMemo } from 'react';
import { LetterAvatar } from '@/framework/controls/LetterAvatar';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Spinner } from '@/framework/controls/Spinner';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { cutIntoBlocks } from '@/framework/format/textBlocks';
import { useI18n } from '@/framework/text/I18nProvider';
import { formatFileSize, formatMessageDate } from '../format';
import type { MailMessage } from '../gateway/records';
import { getMessageText } from '../messageText';
import type { MessageVM } from './MessageVM';

/**
 * `vm` and `message` overlap on purpose: `message` is what can be shown right now, and
 * `vm.current` tells whether the body has come.
 */
interface MessageCardProps {
  vm: MessageVM;
  /** Without its body while that is on its way. */
  message: MailMessage;
  /**
   * Decided by the caller, which knows the folder's role. It adds the draft tag and lets the Bcc
   * line show, which a mail that isn't a draft goes without.
   */
  isDraft: boolean;
}

export function MessageCard({ vm, message, isDraft }: MessageCardProps) {
  const { t, locale } = useI18n();
  // `cc` and `bcc` may be missing from a record, and the empty defaults let the length checks
  // below do without a test for undefined. `to` has no default and must be there.
  const { originalFrom, from, sentBy, to, cc = [], bcc = [], receivedAt } = message;
  // `||` rather than `??`, so an empty original sender falls back to `from` as well. Say a mail
  // was written by A and arrived from B: the headline names A, and B appears beneath it, unless
  // `sentBy` is set, whose line then takes that place. With no original sender both are B and the
  // second line is dropped. If both are empty, the avatar gets "?" and the name reads as unknown.
  const sender = originalFrom || from;
  return (
    <article className="vz-mail-card">
      <header className="vz-mail-card__head">
        <LetterAvatar name={sender || '?'} size={40} />
        <div className="vz-mail-card__people">
          <span>
            <b>{sender || t('mail.unknownSender')}</b> {isDraft && <Tag>{t('mail.reader.draft')}</Tag>}
          </span>
          {sentBy && <span>{t('mail.reader.sentBy', { values: { sender: sentBy } })}</span>}
          {!sentBy && from !== sender && <span>{from}</span>}
          <span>{`${t('mail.reader.to')}: ${to.join(', ')}`}</span>
          {cc.length > 0 && <span>{`${t('mail.reader.cc')}: ${cc.join(', ')}`}</span>}
          {isDraft && bcc.length > 0 && <span>{`${t('mail.compose.bcc')}: ${bcc.join(', ')}`}</span>}
        </div>
        <time className="vz-mail-card__time">{formatMessageDate(receivedAt, locale)}</time>
      </header>
      {vm.current ? (
        <MessageBody message={vm.current} />
      ) : (
        <Skeleton label={t('mail.status.loading')} rows={3} face={0} />
      )}
      <Attachments vm={vm} message={message} />
    </article>
  );
}

/** A long text is laid out piece by piece, as it comes into view. */
const PIECE = { lines: 200, length: 20_000 };

/**
 * Takes the three text fields out of the record at once, since they are what the memo compares.
 * Strings are compared by value, so a new record with the same text keeps the pieces, while
 * depending on `message` itself would cut the text again for each new object.
 */
export function MessageBody({ message: { bodyText, bodyHtml, preview } }: { message: MailMessage }) {
  // A long HTML body takes a moment to read, and every refresh and every star brings a new record of the same mail.
  const pieces = useMemo(() => {
    // Gets just the three fields and not the whole record. Whatever the text is made from is thus
    // listed in the dependencies; a further field passed here has to be added there too, or the
    // body would go stale.
    const text = getMessageText({ bodyText, bodyHtml, preview });
    // The blocks are offsets into `text`, not strings, and `slice` leaves out the character at
    // `end`. They fit only the very string they were computed from, so any change to the text has
    // to happen before the cut.
    return cutIntoBlocks(text, PIECE.lines, PIECE.length).map(({ start, end }) => text.slice(start, end));
  }, [bodyText, bodyHtml, preview]);
  // Each piece goes in as a text child, so React shows any angle brackets in it as characters and
  // makes no elements of them. The line breaks are left to the style sheet.
  return (
    <div className="vz-mail-body">
      {pieces.map((piece, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pieces never change places
        <div key={index} className="vz-mail-body__piece">
          {piece}
        </div>
      ))}
    </div>
  );
}

/**
 * Lists the files with a download button each. An empty `downloadingPartId` means that nothing is
 * being fetched; otherwise all the buttons are disabled and the one with the matching part shows
 * the spinner, so one download is started at a time. `partId` is also the React key and has to be
 * unique within the mail.
 */
function Attachments({ vm, message: { attachments, attachmentsTruncated } }: Pick<MessageCardProps, 'vm' | 'message'>) {
  // Has to stay above the early return: React needs the same hooks in the same order on each
  // render, and the attachments may turn up only when the whole mail has loaded.
  const { t } = useI18n();
  // A truncated list is shown even if it is empty, because the note about the missing files still
  // has to be read. Only a mail with neither files nor that mark gets no section.
  if (attachments.length === 0 && !attachmentsTruncated) return null;
  return (
    <section className="vz-mail-attachments" aria-label={t('mail.attachment.list')}>
      <h3>{t('mail.attachment.list')}</h3>
      <ul>
        {attachments.map((attachment) => (
          <li key={attachment.partId}>
            <Tooltip content={t('mail.attachment.download')}>
              <button
                type="button"
                className="vz-mail-attachments__file"
                disabled={vm.downloadingPartId !== ''}
                onClick={() => void vm.downloadAttachment(attachment)}
              >
                {vm.downloadingPartId === attachment.partId ? <Spinner size="sm" /> : <Paperclip size={16} />}
                <span className="vz-mail-attachments__name">{attachment.filename}</span>{' '}
                <span>{`${attachment.contentType} · ${formatFileSize(attachment.size)}`}</span>
              </button>
            </Tooltip>
          </li>
        ))}
      </ul>
      {attachmentsTruncated && <p>{t('mail.attachment.truncated')}</p>}
    </section>
  );
}
