import type { Nodes, Root } from 'hast';
import { type ComponentProps, type MouseEvent, useId } from 'react';
import ReactMarkdown, { type Components, type ExtraProps } from 'react-markdown';
import rehypeSanitize from 'rehype-sanitize';
import remarkGfm from 'remark-gfm';
import { lateCode } from '../late/lateCode';
import { useLateCode } from '../late/useLateCode';
import { Picture } from '../pictures/Picture';
import { useI18n } from '../text/I18nProvider';
import { type AllowList, BASE_ALLOW_LIST } from './allowList';
import { autolinkPunctuationPlugin } from './autolinks';
import { CodeBlock } from './CodeBlock';
import { chineseBoldPlugin } from './chineseBold';
import { htmlNodeText } from './htmlNodeText';
import { lineBreaksPlugin } from './lineBreaks';
import { linkRulePlugin } from './links';
import { replaceNodes, type Steps } from './steps';
import './Markdown.css';

const highlighter = lateCode(() => import('./highlight'));
const FENCE_WITH_LANGUAGE = /(?:```|~~~)[ \t]*\w/;

interface MarkdownProps {
  text: string;
  /** Over the Markdown tree, before line breaks and bare addresses are settled. */
  markdownSteps?: Steps;
  allowList?: AllowList;
  /** Over the HTML tree, after the sanitiser: what they add is trusted. */
  htmlSteps?: Steps;
  elements?: Components;
}

/**
 * The one Markdown renderer; its owner puts it into an element of the class `vz-markdown`. It parses at every drawing,
 * so the owner memoises too.
 */
export function Markdown({
  text,
  markdownSteps = [],
  allowList = BASE_ALLOW_LIST,
  htmlSteps = [],
  elements,
}: MarkdownProps) {
  const { t } = useI18n();
  const idPrefix = `${useId()}-`;
  const highlight = useLateCode(highlighter, FENCE_WITH_LANGUAGE.test(text));
  return (
    <ReactMarkdown
      remarkPlugins={[
        [remarkGfm, { singleTilde: false }],
        chineseBoldPlugin,
        ...markdownSteps,
        lineBreaksPlugin,
        autolinkPunctuationPlugin,
      ]}
      remarkRehypeOptions={{
        clobberPrefix: '',
        footnoteLabel: t('base.message.markdown.footnotes'),
        footnoteBackLabel: t('base.message.markdown.backToText'),
      }}
      rehypePlugins={[
        [rehypeSanitize, { ...allowList, clobberPrefix: idPrefix }],
        [linkRulePlugin, idPrefix],
        ...(text.includes('|') ? [shortCellsPlugin] : []),
        ...(FROM_THE_RIGHT.test(text) ? [apartFromWordsPlugin] : []),
        ...htmlSteps,
        ...(highlight ? [highlight.highlightPlugin] : []),
      ]}
      components={{ a: Link, img: Image, input: TaskMark, pre: CodeBlock, table: Table, ...elements }}
    >
      {text}
    </ReactMarkdown>
  );
}

function Link({ node: _node, href, ...attributes }: ComponentProps<'a'> & ExtraProps) {
  return <a {...attributes} href={href} onClick={href?.startsWith('#') ? goToFootnote : undefined} />;
}

function Image({ src = '', alt = '', title }: ComponentProps<'img'>) {
  return <Picture src={src} alt={alt} title={title} lazy />;
}

/** By hand: the page's address must not change. */
function goToFootnote(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault();
  const target = document.getElementById(event.currentTarget.getAttribute('href')?.slice(1) ?? '');
  if (!target) return;
  if (target.tabIndex < 0) target.tabIndex = -1;
  target.focus({ preventScroll: true });
  target.scrollIntoView({ block: 'nearest' });
}

/** The box of an entry in a list of tasks. */
function TaskMark({ node: _node, ...attributes }: ComponentProps<'input'> & ExtraProps) {
  const { t } = useI18n();
  return <input {...attributes} aria-label={t(`base.message.markdown.${attributes.checked ? 'done' : 'notDone'}`)} />;
}

/** The longest text of a cell that stays in one line. */
const SHORT_CELL = 8;

const shortCellsPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type !== 'element' || !/^t[hd]$/.test(node.tagName)) return undefined;
    const text = htmlNodeText(node).trim();
    // Several pictures in a cell go on in the next line.
    const isShort = text ? text.length <= SHORT_CELL : node.children.length === 0;
    if (isShort) node.properties.className = ['vz-markdown__short-cell'];
    return [node];
  });

/** Hebrew, Arabic and their neighbours. */
const FROM_THE_RIGHT = /[\u0590-\u08ff]/;

/** Among words that run from the right, "f()" would show as "()f", and the last slash of an address before it. */
const apartFromWordsPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type !== 'element') return undefined;
    if (node.tagName === 'a' || node.tagName === 'code') node.properties.dir = 'auto';
    return node.tagName === 'pre' ? [node] : undefined;
  });

function Table({ children }: ComponentProps<'table'>) {
  return (
    <div className="vz-markdown__table">
      <table>{children}</table>
    </div>
  );
}
