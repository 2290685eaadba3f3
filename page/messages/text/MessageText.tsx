import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { buildMessageMentions, readMentionFlags } from '@/im/message/mentions';
import type { MessageWrap } from '@/im/message/messageWrap';
import { PartType } from '@/im/message/parts';
import { MarkdownContent } from '../markdown/MarkdownContent';
import { isTooCostlyToParse } from '../markdown/parseCost';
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
  const isStreamed = message.streamOn && !message.remoteExtra.isEdit;
  const parts = isStreamed ? [] : message.parts;
  const content = isStreamed ? message.fullStreamContent : parts.map(({ text }) => text).join('');

  const emojis = DefaultEmojiService.shared;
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

  return (
    <div className="vz-msg-text">
      <MarkdownContent
        content={content}
        isStreaming={isStreamed && message.isStreaming}
        mentions={isStreamed ? [] : mentionsOf(message)}
        isStreamed={isStreamed}
        enableMarkdown={!isTooCostlyToParse(content)}
        onMentionClick={onMentionClick}
      />
    </div>
  );
}

function mentionsOf(message: MessageWrap) {
  const flags = readMentionFlags(getEffectiveContent(message)) ?? readMentionFlags(message.content);
  return buildMessageMentions(message.parts, flags, PartType.mention);
}
