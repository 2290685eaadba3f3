import { memo } from 'react';
import type { Components } from 'react-markdown';
import { Markdown } from '@/framework/markdown/Markdown';
import { MarkdownImage } from '@/messages/markdown/MarkdownImage';
import { rawHtmlAsTextPlugin } from '@/messages/markdown/messageSteps';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { type BadgeOptions, badgesPlugin } from './badgeSteps';

interface SummaryMarkdownProps {
  text: string;
  /** Without them, markers stay text. */
  badges?: Omit<BadgeOptions, 'section'>;
  section?: number;
  /** Draws the badges. */
  elements?: Components;
}

const IMAGE: Components = { img: ({ src, alt }) => <MarkdownImage src={src} alt={alt} /> };

/** A text of a summary, or a section of one. It is parsed only when it gets another input. */
export const SummaryMarkdown = memo(function SummaryMarkdown(props: SummaryMarkdownProps) {
  const { text, badges, section = 0, elements } = props;
  if (isTooCostlyToParse(text)) return <p className="vz-citations__raw">{text}</p>;
  return (
    <Markdown
      text={text}
      markdownSteps={[rawHtmlAsTextPlugin]}
      htmlSteps={badges ? [[badgesPlugin, { ...badges, section }]] : []}
      elements={{ ...IMAGE, ...elements }}
    />
  );
});
