import type { Code, Nodes, Root } from 'mdast';
import type { Processor } from 'unified';
import { type Run, rangeOf } from '@/framework/markdown/steps';

/** Each such fence has all below it parsed again. This is enough for several in the longest text that anybody types. */
const MAX_PARSED_AGAIN = 20_000;

/** "```a⏎b```⏎c": people close a fence where their code ends, and go on below it. To the parser, all of it is code. */
export function closedFencesPlugin(this: Processor) {
  return (tree: Root, run: Run) => {
    const source = String(run.value);
    for (let room = MAX_PARSED_AGAIN; ; ) {
      const last = tree.children.at(-1);
      if (!last || !isLeftOpen(last, source)) return;
      const place = tree.children.findIndex((block) => closeInLine(block, source, room));
      const end = rangeOf(tree.children[place] ?? last)?.[1] ?? 0;
      if (place < 0 || !source.slice(end).trim()) return;
      room -= source.length - end;
      // Blanks keep what follows at its place.
      const rest = this.parse(source.slice(0, end).replace(/[^\n]/g, ' ') + source.slice(end)) as Root;
      tree.children.splice(place + 1, tree.children.length, ...rest.children);
    }
  };
}

/** The code's opening fence, and all that follows it. */
function partsOf(code: Code, source: string): [fence: string, lines: string] {
  const [, fence = '', lines = ''] = /^(`{3,}|~{3,}).*(\n[\s\S]*)?$/.exec(source.slice(...(rangeOf(code) ?? []))) ?? [];
  return [fence, lines];
}

function isLeftOpen(block: Nodes, source: string): boolean {
  if (block.type !== 'code') return false;
  const [fence, lines] = partsOf(block, source);
  return fence !== '' && !lines.trimEnd().endsWith(`\n${fence}`);
}

/** Ends a block of code at the first line that has the closing fence behind its words, unless too much follows. */
function closeInLine(block: Nodes, source: string, room: number): boolean {
  if (block.type !== 'code' || !block.position) return false;
  const [fence, lines] = partsOf(block, source);
  const at = fence ? `${lines}\n`.indexOf(`${fence}\n`) : -1;
  const codeEnd = `${block.value}\n`.indexOf(`${fence}\n`);
  if (at < 0 || codeEnd < 0) return false;
  const { end } = block.position;
  const offset = (end.offset ?? 0) - lines.length + at + fence.length;
  if (source.length - offset > room) return false;
  block.value = block.value.slice(0, codeEnd);
  block.position.end = { ...end, offset };
  return true;
}
