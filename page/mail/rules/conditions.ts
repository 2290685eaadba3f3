/*
 * Turns a stored mail rule into the conditions it asks for, and those into one line of text. The
 * summary and the editor's draft read a rule through the same conversion, so an older rule means
 * the same in both.
 */
import type { i18n } from '@/framework/text/i18n';
import type { MailRule, MailRuleCondition, MailRuleField } from '../gateway/records';

export const contentFields = ['subject', 'body', 'subject_or_body'] as const satisfies MailRuleField[];
export const peopleFields = ['from', 'to'] as const satisfies MailRuleField[];
/**
 * The order counts: a new condition takes the first field here that is still free.
 */
export const conditionFields: readonly MailRuleField[] = [...contentFields, ...peopleFields];

export const maxConditions = 5;

/** An older rule has a sender and a subject in place of conditions. */
export function effectiveConditions({ conditions, matchFrom, matchSubject }: MailRule): MailRuleCondition[] {
  // An empty list counts as none, so the older sender and subject are read then too.
  if (conditions && conditions.length > 0) return conditions;
  return [
    ...(matchFrom ? [{ field: 'from', operator: 'equals', value: matchFrom } as const] : []),
    ...(matchSubject ? [{ field: 'subject', operator: 'contains', value: matchSubject } as const] : []),
  ];
}

export function summarizeConditions(rule: MailRule, t: typeof i18n.t): string {
  return effectiveConditions(rule)
    .map(({ field, operator, value }) => {
      const values = { field: t(`mail.rules.${field}`), operator: t(`mail.rules.${operator}`), value };
      return t('mail.rules.summary.condition', { values });
    })
    .join(t(rule.matchMode === 'any' ? 'mail.rules.summary.or' : 'mail.rules.summary.and'));
}
