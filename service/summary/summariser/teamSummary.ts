/*
 * Builds a team summary by picking up to six quoted lines from each report and marking them with
 * that report's number. A report's position decides both its "[Pn]" marker and its team citation,
 * so the two must go through the same array in the same order.
 */
import type { Language } from '../../domain/Refusal';
import { outlineOf } from './outline';
import { quotableLine } from './plainText';
import { abstractOf, type SummaryText, titleFor, withoutMarkers } from './summarise';

/** What one member of a team has submitted. */
export interface Report extends Pick<SummaryText, 'content' | 'citations'> {
  userId: string;
  userName: string;
}

const MAX_POINTS = 6;
const EMPTY: Record<Language, string> = { 'zh-CN': '报告为空', 'en-US': 'An empty report' };

/** Puts the reports of a team side by side. What they cite stays with their authors. */
export function summariseTeam(request: string, language: Language, reports: Report[]): SummaryText {
  const sections = reports.map(({ userName, ...report }, index) => {
    const points = pointsOf(report);
    const items = (points.length > 0 ? points : [EMPTY[language]]).map((point) => `- ${point} [P${index + 1}]`);
    return `## ${quotableLine(userName)}\n\n${items.join('\n')}`;
  });
  const title = titleFor(request, language);
  const content = [title, ...sections].join('\n\n');
  return {
    title,
    abstract: abstractOf(content),
    content,
    citations: [],
    team_citations: reports.map(({ userId, userName }, index) => ({
      index: index + 1,
      user_id: userId,
      user_name: userName,
    })),
  };
}

function pointsOf(report: Pick<Report, 'content' | 'citations'>): string[] {
  // Markers must go first: quoting would turn "[1]" into "(1)", which is no longer recognised as
  // one.
  const [opening, ...sections] = outlineOf(withoutMarkers(report));
  const own = opening?.blocks ?? [];
  // With headings present, the first block before them is taken for the title and skipped. Without
  // headings it may be all the report says, so it stays.
  const blocks = [...(sections.length > 0 ? own.slice(1) : own), ...sections.flatMap((section) => section.blocks)];
  return blocks
    .map((block) => quotableLine(block))
    .filter(Boolean)
    .slice(0, MAX_POINTS);
}
