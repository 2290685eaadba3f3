import { memo } from 'react';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { type HighlightTag, parseChannelSearchSnippetHighlights } from './highlights';
import { buildChannelSearchSnippetTokens, type SnippetToken } from './snippetTokens';
import './snippet.css';

interface SnippetProps {
  /** With the service's tags, if it has any. It is only ever drawn as text. */
  text: string;
  /** Highlighted in a text without tags. */
  keyword?: string;
  tag?: HighlightTag;
}

/** A text with what matched in it highlighted. */
export const ChannelSearchSnippetContent = memo(function ChannelSearchSnippetContent(props: SnippetProps) {
  const highlights = parseChannelSearchSnippetHighlights(props.text, props.keyword ?? '', props.tag);
  const tokens = buildChannelSearchSnippetTokens(highlights, DefaultEmojiService.shared);
  return tokens.map((token) => <Token key={token.start} {...token} />);
});

function Token({ text, url, highlighted }: SnippetToken) {
  const piece = url ? <img className="vz-channel-search-snippet-emoji" src={url} alt={text} draggable={false} /> : text;
  return highlighted ? <mark className="vz-channel-search-highlight">{piece}</mark> : piece;
}
