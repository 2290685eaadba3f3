import { i18n, t } from '@/framework/text/i18n';
import type { SummaryCardContent } from './summaryCardContent';

const BY_PERSON = 2;

/** What was summarised: its name, else how many there were. */
export function summarySource({ sourceName, sourceCount: count, summaryMode }: SummaryCardContent): string {
  if (sourceName.trim() || count <= 0) return sourceName.trim();
  return t(`base.summaryCard.${summaryMode === BY_PERSON ? 'memberCount' : 'groupCount'}`, { values: { count } });
}

/** The time, the people and the messages, as far as the card tells them. */
export function summaryFacts(card: SummaryCardContent): string[] {
  const [start, end] = [formatShortDate(card.timeRangeStart), formatShortDate(card.timeRangeEnd)];
  const counted = (what: 'participantCount' | 'messageCount', count: number) =>
    count > 0 ? t(`base.summaryCard.${what}`, { values: { count } }) : '';
  return [
    start && end && (start === end ? start : t('base.summaryCard.coverage', { values: { start, end } })),
    counted('participantCount', card.participantCount),
    counted('messageCount', card.totalMsgCount),
  ].filter(Boolean);
}

function formatShortDate(text: string): string {
  return Number.isNaN(Date.parse(text)) ? '' : i18n.format.date(text, { month: 'short', day: 'numeric' });
}
