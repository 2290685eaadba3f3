/*
 * Draws what a message says: the quote it answers, if there is one, then its text or digest, then
 * notes that it was edited or is still being sent. Plain text comes in parts, and a part that
 * can't become an image or a link is shown as the characters it consists of.
 */
import { classNames } from '@/framework/controls/classNames';
import { isSafeUrl } from '@/framework/format/security';
import { useI18n } from '@/framework/text/I18nProvider';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import type { MessageWrap } from '@/im/message/messageWrap';
import { type Part, PartType } from '@/im/message/parts';
import { PlainTextContent } from '@/imClient/contents';
import { MessageStatus } from '@/imClient/records';
import { contentDigest, messageDigest } from '@/messages/digest/messageDigest';

/** A text with its mentions, emoji and links; any other content as its digest. */
export function MessageText({ message }: { message: MessageWrap }) {
  const { t } = useI18n();
  const { reply } = message.content;
  // A plain text with `flame` set is treated like other content: it gets the digest and the
  // digest's style.
  const isText = message.content instanceof PlainTextContent && !message.flame;
  return (
    <>
      {reply?.content && (
        <p className="vz-quote">
          <b>{reply.fromName}</b> {contentDigest(reply.content)}
        </p>
      )}
      <p className={classNames('vz-message__text', !isText && 'vz-message__text--digest')}>
        {isText ? piecesOf(message) : messageDigest(message.message)}
        {message.remoteExtra.isEdit && <small className="vz-message__note">{t('base.message.edited')}</small>}
        {message.status === MessageStatus.waiting && (
          <small className="vz-message__note vz-message__note--waiting">{t('base.message.sending')}</small>
        )}
      </p>
    </>
  );
}

function piecesOf(message: MessageWrap) {
  // A streamed message is one string, without marked mentions, emoji images or links.
  if (message.streamOn) return message.fullStreamContent;
  // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text are known by their place alone
  return message.parts.map((part, place) => <Piece key={place} {...part} />);
}

function Piece({ type, text }: Part) {
  if (type === PartType.mention) return <span className="vz-mention">{text}</span>;
  // An emoji without an image falls through to the plain text below.
  const image = type === PartType.emoji && DefaultEmojiService.shared.getImage(text);
  if (image) return <img className="vz-message__emoji" src={image} alt={text} draggable={false} />;
  const href = text.startsWith('www.') ? `https://${text}` : text;
  // The check gets the completed `href`, the same string that the link would open.
  if (type !== PartType.link || !isSafeUrl(href)) return text;
  return (
    <a href={href} target="_blank" rel="noopener noreferrer">
      {text}
    </a>
  );
}
