import { memo, useSyncExternalStore } from 'react';
import type { Components } from 'react-markdown';
import { classNames } from '@/framework/controls/classNames';
import { lateCode } from '@/framework/late/lateCode';
import { useLateCode } from '@/framework/late/useLateCode';
import { allowAttributes, BASE_ALLOW_LIST } from '@/framework/markdown/allowList';
import { IsStreaming } from '@/framework/markdown/CodeBlock';
import { linkedText } from '@/framework/markdown/linkedText';
import { Markdown } from '@/framework/markdown/Markdown';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { isPageTranslated } from './isPageTranslated';
import { MarkdownImage } from './MarkdownImage';
import { dashesAsRulePlugin, marksPlugin, rawHtmlAsTextPlugin, SEGMENT_TAG, streamCursorPlugin } from './messageSteps';
import { holdsWords, isPlainLine, MAY_HOLD_FORMULA, trimText } from './plainLine';
import { ALIGNED_CLASS } from './reading/alignedBlanks';
import { chatSteps } from './reading/chatSteps';
import { asMeant } from './reading/chatText';
import { MentionClick, SegmentView } from './SegmentView';
import { splitIntoSections } from './sections';
import { type EmojiTable, type MentionItem, Segmenter } from './segments';
import './MarkdownContent.css';

interface TextProps {
  content: string;
  mentions?: readonly MentionItem[];
  /** The text is still arriving: a cursor follows it, and its code can't be copied yet. */
  isStreaming?: boolean;
  /** Off, the text is shown as typed, with its addresses as links. */
  enableMarkdown?: boolean;
  /** The text comes, or came, in chunks. It has no mentions and no emoji pictures. */
  isStreamed?: boolean;
  enableMath?: boolean;
  /** For documents, whose writers mean a formula by every pair of dollars. In a chat they mean prices. */
  allowSingleDollarMath?: boolean;
}

/** The text of a message: Markdown, formulas, code, pictures, mentions and emoji. It is parsed again only when it changes. */
export function MarkdownContent({ onMentionClick, ...props }: TextProps & { onMentionClick?: (uid: string) => void }) {
  const mayBeFormatted = props.isStreaming || holdsWords(props.content);
  const text = { ...props, enableMarkdown: props.enableMarkdown !== false && mayBeFormatted };
  const sections = text.isStreamed && text.enableMarkdown ? splitIntoSections(text.content) : [text.content];
  const isStreaming = text.isStreaming ?? false;
  return (
    <div className={classNames('vz-markdown', !text.enableMarkdown && 'vz-markdown--plain')}>
      <MentionClick value={onMentionClick}>
        <IsStreaming value={isStreaming}>
          {sections.map((content, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a text grows at its end only
            <Text key={place} {...text} content={content} isStreaming={isStreaming && place === sections.length - 1} />
          ))}
        </IsStreaming>
      </MentionClick>
    </div>
  );
}

const typesetter = lateCode(() => import('./math/mathSteps'));

const CHAT_STEPS = chatSteps();

const ALLOW_LIST = allowAttributes(BASE_ALLOW_LIST, {
  span: [['className', 'math', 'math-inline', ALIGNED_CLASS]],
  div: [['className', 'math', 'math-display']],
});

const ELEMENTS: Components = {
  img: ({ src, alt, title }) => <MarkdownImage src={src} alt={alt} title={title || alt} />,
  [SEGMENT_TAG]: ({ node }) => node?.data?.segment && <SegmentView segment={node.data.segment} />,
};

const Text = memo(function Text(props: TextProps) {
  const { content, mentions = [], isStreaming = false, enableMarkdown = true, enableMath = true } = props;
  const { isStreamed = false, allowSingleDollarMath = false } = props;
  const emojiTable = useEmojiTable();
  const emojis = isStreamed ? undefined : emojiTable;
  const mayHoldFormula = MAY_HOLD_FORMULA.test(content) || (allowSingleDollarMath && content.includes('$'));
  const math = useLateCode(typesetter, enableMarkdown && enableMath && mayHoldFormula);
  const text = enableMarkdown ? trimText(content) : content;

  // Most messages are one plain line, and a list draws dozens at once.
  if (!enableMarkdown || (isPlainLine(text) && !isStreaming)) {
    const segmenter = new Segmenter(mentions, emojis);
    const draw = (stretch: string) =>
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text are known by their place alone
      segmenter.segmentText(stretch).map((segment, place) => <SegmentView key={place} segment={segment} />);
    return <p>{linkedText(text, draw)}</p>;
  }

  const markdownSteps = allowSingleDollarMath
    ? (math?.SINGLE_DOLLAR_STEPS ?? [rawHtmlAsTextPlugin, dashesAsRulePlugin])
    : (math?.CHAT_STEPS ?? CHAT_STEPS);
  return (
    <Markdown
      key={math && isPageTranslated() ? 'typeset' : undefined}
      text={allowSingleDollarMath ? text : asMeant(text)}
      markdownSteps={markdownSteps}
      allowList={ALLOW_LIST}
      htmlSteps={[
        [marksPlugin, { mentions, emojis }],
        ...(math?.TYPESET_STEPS ?? []),
        ...(isStreaming ? [streamCursorPlugin] : []),
      ]}
      elements={ELEMENTS}
    />
  );
}, areTextPropsEqual);

/** Mentions are made anew at every drawing of a row, so they are compared by what they say. */
function areTextPropsEqual({ mentions: before = [], ...a }: TextProps, { mentions: after = [], ...b }: TextProps) {
  const keys = Object.keys({ ...a, ...b }) as (keyof typeof a)[];
  return (
    keys.every((key) => a[key] === b[key]) &&
    before.length === after.length &&
    before.every(({ name, uid }, place) => name === after[place]?.name && uid === after[place].uid)
  );
}

const onEmojiChange = (listener: () => void) => DefaultEmojiService.shared.onChange(listener);

function useEmojiTable(): EmojiTable {
  const service = DefaultEmojiService.shared;
  const pattern = useSyncExternalStore(onEmojiChange, () => service.emojiRegExp());
  return { pattern, getImage: (key) => service.getImage(key) };
}
