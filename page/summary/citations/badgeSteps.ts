import type { ElementContent, Nodes, Root } from 'hast';
import { replaceNodes } from '@/framework/markdown/steps';
import { CITATION_MARKER, normalizeCitationMarkersForDisplay, TEAM_MARKER } from './markers';

/** One cited passage, several in a row, or a participant's report. */
export interface Badge {
  kind: 'cited' | 'member';
  /** The same whenever the same text is drawn. */
  key: string;
  /** As the service numbers them. */
  numbers: number[];
  /** As the reader meets them: 1 is the first that the text names. */
  shownNumbers: number[];
}

declare module 'hast' {
  interface ElementData {
    badge?: Badge;
  }
}

/** Stands for a badge. The sanitiser lets no text bring this element along. */
export const BADGE_TAG = 'data';

export interface BadgeOptions {
  /** The numbers that have a citation; without any, their markers stay text. */
  citations: ReadonlySet<number>;
  hasMembers: boolean;
  /** The numbers shown so far. A text that is parsed in sections shares it, and hands them over in their order. */
  shown: Map<number, number>;
  /** Tells the badges of one section from those of another. */
  section: number;
}

/** Puts badges in the place of markers, never in code. A link has its own click, so only a member's badge stands in it. */
export const badgesPlugin =
  ({ citations, hasMembers, shown, section }: BadgeOptions) =>
  (tree: Root) => {
    let count = 0;

    const badge = (kind: Badge['kind'], numbers: number[], shownNumbers = numbers): ElementContent => {
      const key = `${section}-${count++}`;
      const data = { badge: { kind, key, numbers, shownNumbers } };
      return { type: 'element', tagName: BADGE_TAG, properties: {}, children: [], data };
    };

    const placeMembers = (text: string): ElementContent[] =>
      hasMembers
        ? split(text, findMembers(text), (numbers) => badge('member', numbers))
        : [{ type: 'text', value: text }];

    const placeAll = (text: string): ElementContent[] => {
      if (citations.size === 0) return placeMembers(text);
      const normalized = normalizeCitationMarkersForDisplay(text, citations);
      const runs = findRuns(normalized, citations);
      for (const number of runs.flatMap((run) => run.numbers)) {
        if (!shown.has(number)) shown.set(number, shown.size + 1);
      }
      const cite = (numbers: number[]) =>
        badge(
          'cited',
          numbers,
          numbers.map((number) => shown.get(number) ?? number),
        );
      return split(normalized, runs, cite).flatMap((node) => (node.type === 'text' ? placeMembers(node.value) : node));
    };

    const place = (root: Nodes, draw: (text: string) => ElementContent[]) =>
      replaceNodes<Nodes>(root, (node) => {
        if (node.type === 'text') return draw(node.value);
        if (node.type !== 'element' || node.tagName === 'pre' || node.tagName === 'code') return [node];
        if (node.tagName !== 'a') return undefined;
        place(node, placeMembers);
        return [node];
      });
    place(tree, placeAll);
  };

/** Markers that stand for one badge. */
interface Run {
  start: number;
  end: number;
  numbers: number[];
}

/** Markers with nothing but blanks between them belong together. */
function findRuns(text: string, citations: ReadonlySet<number>): Run[] {
  const runs: Run[] = [];
  for (const { 0: marker, 1: digits, index } of text.matchAll(CITATION_MARKER)) {
    const number = Number(digits);
    if (!citations.has(number)) continue;
    const end = index + marker.length;
    const before = runs.at(-1);
    if (before && !text.slice(before.end, index).trim())
      Object.assign(before, { end, numbers: [...before.numbers, number] });
    else runs.push({ start: index, end, numbers: [number] });
  }
  return runs;
}

function findMembers(text: string): Run[] {
  return [...text.matchAll(TEAM_MARKER)].map(({ 0: marker, 1: digits, index }) => ({
    start: index,
    end: index + marker.length,
    numbers: [Number(digits)],
  }));
}

function split(text: string, runs: Run[], draw: (numbers: number[]) => ElementContent): ElementContent[] {
  let start = 0;
  const nodes = runs.flatMap((run): ElementContent[] => {
    const before = text.slice(start, run.start);
    start = run.end;
    return [{ type: 'text', value: before }, draw(run.numbers)];
  });
  return [...nodes, { type: 'text', value: text.slice(start) } as const].filter(
    (node) => node.type !== 'text' || node.value !== '',
  );
}
