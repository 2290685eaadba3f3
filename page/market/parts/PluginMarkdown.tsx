import type { Nodes, Root } from 'mdast';
import { memo, useMemo } from 'react';
import { BASE_ALLOW_LIST } from '@/framework/markdown/allowList';
import { Markdown } from '@/framework/markdown/Markdown';
import { replaceNodes, type Steps } from '@/framework/markdown/steps';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { useDrawnSections } from '@/preview/markdown/MarkdownDocument';
import { cutIntoSections } from '@/preview/markdown/outline';
import './PluginMarkdown.css';

const WITHOUT_PICTURES = { ...BASE_ALLOW_LIST, tagNames: BASE_ALLOW_LIST.tagNames?.filter((tag) => tag !== 'img') };

/** In a document, unlike in a chat, a line may end anywhere in a sentence. */
const joinLines = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) =>
    node.type === 'text' ? [{ ...node, value: node.value.replace(/[\r\n]+/g, ' ') }] : undefined,
  );
const STEPS: Steps = [joinLines];

interface PluginMarkdownProps {
  text: string;
  /** Pictures load from wherever the writer says. */
  pictures?: boolean;
}

/** A stranger's document, such as a SKILL.md. A long one comes section by section. Give it a key for each text. */
export const PluginMarkdown = memo(function PluginMarkdown({ text, pictures = true }: PluginMarkdownProps) {
  const sections = useMemo(() => cutIntoSections(text), [text]);
  const drawn = useDrawnSections(sections);
  return (
    <div className="vz-markdown vz-plugin-markdown">
      {drawn.map((section, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the sections of a document never change their order
        <Section key={place} text={section.text} pictures={pictures} />
      ))}
    </div>
  );
});

const Section = memo(function Section({ text, pictures }: Required<PluginMarkdownProps>) {
  if (isTooCostlyToParse(text)) return <p className="vz-plugin-markdown__raw">{text}</p>;
  return <Markdown text={text} markdownSteps={STEPS} allowList={pictures ? BASE_ALLOW_LIST : WITHOUT_PICTURES} />;
});
