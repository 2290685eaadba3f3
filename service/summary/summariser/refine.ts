import type { Language } from '../../domain/Refusal';
import { outlineOf, type Section, textOfOutline } from './outline';
import { plainLine, shorten } from './plainText';
import { abstractOf, type SummaryText } from './summarise';
import { sharedWords, subjectWords } from './words';

const WISHES_LESS = /\bshorter\b|简短/i;
const CLOSING: Record<Language, string> = { 'zh-CN': '## 已按反馈调整', 'en-US': '## Adjusted to feedback' };
const MAX_FEEDBACK_LENGTH = 200;

/**
 * Changes a summary, which its reader may have edited, as they ask: half the points for "shorter", else those that
 * match come first. The last section names all feedback so far.
 */
export function refine(previous: SummaryText, feedback: string, language: Language): SummaryText {
  const [opening, ...all] = outlineOf(previous.content);
  const closings = Object.values(CLOSING);
  const isClosing = ({ heading = '' }: Section) => closings.includes(heading);
  const [title, ...loose] = opening?.blocks ?? [];
  const sections = [{ blocks: loose }, ...all.filter((section) => !isClosing(section))];

  const changed = WISHES_LESS.test(feedback) ? halve(sections) : putFirst(sections, subjectWords(feedback));
  const said = `- ${shorten(plainLine(feedback), MAX_FEEDBACK_LENGTH)}`;
  const closing = {
    heading: CLOSING[language],
    blocks: [...all.filter(isClosing).flatMap(({ blocks }) => blocks), said],
  };
  const content = textOfOutline([{ blocks: title === undefined ? [] : [title] }, ...changed, closing]);

  const isMarked = (marker: string) => content.includes(marker);
  return {
    title: previous.title,
    abstract: abstractOf(content),
    content,
    citations: previous.citations.filter(({ index }) => isMarked(`[${index}]`)),
    team_citations: previous.team_citations.filter(({ index }) => isMarked(`[P${index}]`)),
  };
}

/** Takes the first point of every section, then the second, until half of all are there. */
function halve(sections: Section[]): Section[] {
  const places = sections.flatMap(({ blocks }, section) => blocks.map((_, place) => ({ section, place })));
  const kept = places.sort((a, b) => a.place - b.place || a.section - b.section).slice(0, Math.ceil(places.length / 2));
  return sections
    .map(({ heading, blocks }, index) => {
      const count = kept.filter(({ section }) => section === index).length;
      return { heading, blocks: blocks.slice(0, count) };
    })
    .filter(({ blocks }) => blocks.length > 0);
}

/** Points that share words with the feedback go to the top of their section, and their sections before the others. */
function putFirst(sections: Section[], wanted: Set<string>): Section[] {
  const match = (text: string) => sharedWords(wanted, subjectWords(text));
  return sections
    .map(({ heading, blocks }) => {
      const matches = new Map(blocks.map((block) => [block, match(block)]));
      const sorted = [...blocks].sort((a, b) => (matches.get(b) ?? 0) - (matches.get(a) ?? 0));
      return { heading, blocks: sorted, match: matches.get(sorted[0] ?? '') ?? 0 };
    })
    .sort((a, b) => Number(Boolean(a.heading)) - Number(Boolean(b.heading)) || b.match - a.match)
    .map(({ heading, blocks }) => ({ heading, blocks }));
}
