import type { Code, Root, RootContent } from 'mdast';
import type { Processor } from 'unified';
import { type Run, rangeOf } from '@/framework/markdown/steps';

/** Each such fence has all below it parsed again. This is enough for several in the longest text that anybody types. */
const MAX_PARSED_AGAIN = 20_000;

/**
 * "See: ```⏎a⏎```⏎b" and "```⏎a```⏎b": people open a fence behind their words, close it where their code ends, and go on
 * below it. The parser knows only fences that begin their line and end it, and would take b for code.
 */
export function closedFencesPlugin(this: Processor) {
  return (tree: Root, run: Run) => {
    const source = String(run.value);
    let room = MAX_PARSED_AGAIN;
    /** Blanks keep the stretch at its place, and a line break lets it begin a line. */
    const parse = (start: number, end = source.length) => {
      room -= end - start;
      const before = source.slice(0, start).replace(/[^\n]/g, ' ').replace(/ $/, '\n');
      return (this.parse(before + source.slice(start, end)) as Root).children;
    };

    const blocks: RootContent[] = [];
    let [rest, start] = [tree.children, 0];
    let isOpen = isLeftOpen(rest.at(-1), source);
    for (;;) {
      const place = rest.findIndex(({ type }) => type === 'code');
      const code = rest[place];
      if (code?.type !== 'code') break;
      const opening = source.length - start <= room ? openingBehindWords(code, source, start) : 0;
      const isCut = opening > 0 || (isOpen && closeInLine(code, source, room));
      blocks.push(...(opening ? parse(start, opening) : rest.splice(0, place + 1)));
      start = opening || (rangeOf(code)?.[1] ?? source.length);
      if (!isCut) continue;
      rest = parse(start);
      isOpen = isLeftOpen(rest.at(-1), source);
    }
    tree.children = [...blocks, ...rest];
  };
}

/** The code's opening fence, and all that follows it. */
function partsOf(code: Code, source: string): [fence: string, lines: string] {
  const [, fence = '', lines = ''] = /^(`{3,}|~{3,}).*(\n[\s\S]*)?$/.exec(source.slice(...(rangeOf(code) ?? []))) ?? [];
  return [fence, lines];
}

function isLeftOpen(block: RootContent | undefined, source: string): boolean {
  if (block?.type !== 'code') return false;
  const [fence, lines] = partsOf(block, source);
  return fence !== '' && !lines.trimEnd().endsWith(`\n${fence}`);
}

/** Where a fence ends a line of words, for which the one that seems to open the code is the other end. */
function openingBehindWords(code: Code, source: string, start: number): number {
  const [end = 0] = rangeOf(code) ?? [];
  const between = source.slice(start, end);
  const at = between.lastIndexOf('```');
  const isPair = (text: string) => text.split('```').length % 2 === 1;
  const opens =
    at > 0 && /^```(?!\S)/.test(source.slice(end, end + 4)) && !isPair(between) && isPair(source.slice(start));
  return opens && /^```[\w+#.-]*[ \t]*\n/.test(between.slice(at)) ? start + at : 0;
}

/** Ends the code at its first line that has the closing fence behind its words, unless too much follows. */
function closeInLine(code: Code, source: string, room: number): boolean {
  if (!code.position) return false;
  const [fence, lines] = partsOf(code, source);
  const at = fence ? `${lines}\n`.indexOf(`${fence}\n`) : -1;
  const codeEnd = `${code.value}\n`.indexOf(`${fence}\n`);
  if (at < 0 || codeEnd < 0) return false;
  const { end } = code.position;
  const offset = (end.offset ?? 0) - lines.length + at + fence.length;
  if (source.length - offset > room) return false;
  code.value = code.value.slice(0, codeEnd);
  code.position.end = { ...end, offset };
  return true;
}
