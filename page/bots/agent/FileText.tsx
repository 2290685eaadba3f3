import { createElement, Fragment, type ReactNode } from 'react';

/** Of Markdown only headings down to the third level and code in backticks. All else, markup too, shows as typed. */
export function FileText({ text }: { text: string }) {
  // What a pattern captures stands at the odd places of its split.
  const blocks = text.split(/^(#{1,3} .+)(?:\r?\n)?/m).map((block, index) => {
    if (index % 2 === 0) return withCode(block);
    const level = block.indexOf(' ');
    // The dialog's own headings come first in the outline.
    return createElement(`h${level + 2}`, null, withCode(block.slice(level + 1)));
  });
  return inOrder(blocks);
}

function withCode(text: string): ReactNode {
  return inOrder(
    text.split(/`([^`]+)`/).map((piece, index) => (index % 2 ? createElement('code', null, piece) : piece)),
  );
}

function inOrder(nodes: ReactNode[]): ReactNode {
  // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text are known only by their place
  return nodes.map((node, index) => <Fragment key={index}>{node}</Fragment>);
}
