/*
 * Draws the body of a text message as one large emoji, a short notice when nothing would show, or
 * Markdown. Text that is still as streamed is taken whole from the effective content; otherwise it
 * comes in parts, which carry mentions and emoji. In both cases asterisks are first compared with
 * the unmasked text, so that those of the word filter don't act as markup.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { buildMessageMentions, readMentionFlags } from '@/im/message/mentions';
import type { MessageWrap } from '@/im/message/messageWrap';
import { type Part, PartType } from '@/im/message/parts';
import { PlainTextContent } from '@/imClient/contents';
import { isPageTranslated } from '../markdown/isPageTranslated';
import { MarkdownContent } from '../markdown/MarkdownContent';
import { isTooCostlyToParse } from '../markdown/parseCost';
import { asLetters } from '../markdown/reading/standIns';
import { showsNothing } from '../markdown/showsNothing';
import { withMasks } from './maskedText';
import './text.css';

const LARGE_EMOJI_SIZE = 230;

/** What a text message says: as edited, or as far as it has arrived. */
export function MessageText({
  message,
  onMentionClick,
}: {
  message: MessageWrap;
  onMentionClick?: (uid: string) => void;
}) {
  // An edit replaces what was streamed, so an edited message goes the way of the parts even if its
  // stream is still on.
  const isStreamed = message.streamOn && !message.remoteExtra.isEdit;
  const isStreaming = isStreamed && message.isStreaming;
  // Without parts a streamed text has no mentions and can't become a large emoji.
  const parts = isStreamed ? [] : partsOf(message);
  const content = isStreamed ? streamedText(message) : parts.map(({ text }) => text).join('');
  // Judged on the text before names and emoji are turned into letters. If parsing would cost too
  // much, that same plain text is handed on.
  const enableMarkdown = !isTooCostlyToParse(content);
  const { t } = useI18n();

  const emojis = DefaultEmojiService.shared;
  // "[有品位]" alone qualifies, but with a word or a second emoji beside it there are two parts or
  // more, and it stays in the line.
  const isOneEmoji = parts.length === 1 && parts[0]?.type === PartType.emoji;
  const largeEmoji = isOneEmoji && emojis.isCustomEmoji(content) && emojis.getImage(content);
  if (largeEmoji) {
    return (
      <img
        className="vz-msg-large-emoji"
        src={largeEmoji}
        alt={content}
        width={LARGE_EMOJI_SIZE}
        height={LARGE_EMOJI_SIZE}
      />
    );
  }

  // What answers a message may be a file, which is sent beside its quotation.
  if (!message.isStreaming && !message.content.reply && showsNothing(content)) {
    return <div className="vz-msg-text">{t('base.message.digest.other')}</div>;
  }

  // A translator changes the page's text nodes behind React's back. With the text as key, a
  // changed text gets a new element instead of an update of nodes that may be gone.
  return (
    <div
      key={!isStreaming && isPageTranslated() ? content : undefined}
      className="vz-msg-text"
      translate={isStreaming ? 'no' : 'yes'}
    >
      <MarkdownContent
        content={isStreamed || !enableMarkdown ? content : parts.map(toMarkdown).join('')}
        isStreaming={isStreaming}
        mentions={isStreamed ? [] : mentionsOf(message, parts)}
        isStreamed={isStreamed}
        enableMarkdown={enableMarkdown}
        onMentionClick={onMentionClick}
      />
    </div>
  );
}

/**
 * Names and emoji are no markup: "_li_" would lose its ends, "li@a.io" and "[有品位](!)" be links; none would be known
 * again. Blanks and dashes do no harm, and leave a plain text plain.
 */
function toMarkdown({ type, text }: Part): string {
  const isWhole = type === PartType.mention || type === PartType.emoji;
  return isWhole ? asLetters(text, /[^\s-]/g) : text;
}

/**
 * Content of another kind gives an empty text.
 */
function streamedText(message: MessageWrap): string {
  const content = getEffectiveContent(message);
  return content instanceof PlainTextContent ? withMasks(content.text, content.unmaskedText) : '';
}

function partsOf(message: MessageWrap): Part[] {
  const content = getEffectiveContent(message);
  const written = content instanceof PlainTextContent ? content.unmaskedText : undefined;
  if (written === undefined) return message.parts;
  let end = 0;
  return message.parts.map((part) => {
    const start = end;
    end += part.text.length;
    return { ...part, text: withMasks(part.text, written, start) };
  });
}

/**
 * People come from the parts, broadcasts from the flags. An edit without flags of its own keeps
 * those of the message as sent.
 */
function mentionsOf(message: MessageWrap, parts: readonly Part[]) {
  const flags = readMentionFlags(getEffectiveContent(message)) ?? readMentionFlags(message.content);
  return buildMessageMentions(parts, flags, PartType.mention);
}
