import type { Nodes } from 'hast';
import { common, createLowlight } from 'lowlight';

/** A stretch of a line, and the highlighter's classes for it. */
export type Token = [text: string, className: string];

/** A minified file is one line of tens of thousands of tokens, each of which would be an element. */
const MAX_TOKENS_IN_LINE = 500;

const lowlight = createLowlight(common);
lowlight.registerAlias({ xml: ['vue', 'svelte'] });

/** The tokens of each line. A line without any stays plain, as all do in an unknown language. */
export function colourLines({ text, language }: { text: string; language: string }): Token[][] {
  if (!lowlight.registered(language)) return [];
  const lines: Token[][] = [[]];

  function walk(node: Nodes, className: string): void {
    if (node.type === 'text') {
      for (const [place, piece] of node.value.split('\n').entries()) {
        if (place > 0) lines.push([]);
        if (piece) lines.at(-1)?.push([piece, className]);
      }
    } else if ('children' in node) {
      const own = node.type === 'element' ? [node.properties.className].flat().join(' ') : className;
      for (const child of node.children) walk(child, own);
    }
  }

  walk(lowlight.highlight(language, text), '');
  return lines.map((tokens) => (tokens.length > MAX_TOKENS_IN_LINE ? [] : tokens));
}
