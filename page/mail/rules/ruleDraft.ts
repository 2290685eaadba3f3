// A rule as it stands in the editor.
import { splitAddresses } from '../format';
import type { MailRule, MailRuleCondition, MailRuleField, MailRuleInput } from '../gateway/records';
import { conditionFields, effectiveConditions, maxConditions } from './conditions';

export const maxTargets = 5;

/** Rows come and go while the user types in another, so each is known by a number of its own. */
export interface ConditionRow extends MailRuleCondition {
  key: number;
}

export interface TargetRow {
  key: number;
  address: string;
}

export interface RuleDraft extends Pick<MailRuleInput, 'name' | 'matchMode' | 'enabled' | 'priority'> {
  conditions: readonly ConditionRow[];
  targets: readonly TargetRow[];
}

let lastKey = 0;

const conditionRow = (condition: MailRuleCondition): ConditionRow => ({ ...condition, key: ++lastKey });

export const targetRow = (address = ''): TargetRow => ({ address, key: ++lastKey });

export function draftOf(rule: MailRule | undefined): RuleDraft {
  if (!rule) {
    const conditions = [conditionRow({ field: 'from', operator: 'contains', value: '' })];
    return { name: '', matchMode: 'all', conditions, targets: [targetRow()], enabled: true, priority: 0 };
  }
  const { name, matchMode, forwardTargets, enabled, priority } = rule;
  return {
    // An older rule has an empty one.
    ...{ name, matchMode: matchMode || 'all', enabled, priority },
    conditions: effectiveConditions(rule).map(conditionRow),
    targets: (forwardTargets.length > 0 ? forwardTargets : ['']).map(targetRow),
  };
}

/** Asks for something that no other condition asks for yet. */
export function nextCondition(conditions: readonly MailRuleCondition[]): ConditionRow {
  const unused = conditionFields.find((field) => conditions.every((condition) => condition.field !== field));
  return conditionRow({ field: unused ?? 'subject', operator: 'contains', value: '' });
}

/** Only a sender can be compared as a whole. */
export function withField(condition: ConditionRow, field: MailRuleField): ConditionRow {
  const isLost = condition.operator === 'equals' && field !== 'from';
  return { ...condition, field, operator: isLost ? 'contains' : condition.operator };
}

export function countTargets({ targets }: RuleDraft): number {
  return targets.flatMap(({ address }) => splitAddresses(address)).length;
}

/** One address in each row. Whether it is a sound one, only the service knows. */
export function areTargetsValid({ targets }: RuleDraft): boolean {
  const isSingle = ({ address }: TargetRow) => splitAddresses(address).length === 1;
  return targets.length > 0 && targets.length <= maxTargets && targets.every(isSingle);
}

export function canSaveDraft(draft: RuleDraft): boolean {
  const { name, conditions } = draft;
  const areConditionsValid =
    conditions.length > 0 && conditions.length <= maxConditions && conditions.every(({ value }) => value.trim() !== '');
  return name.trim() !== '' && areConditionsValid && areTargetsValid(draft);
}

export function ruleInputOf({ name, enabled, priority, matchMode, conditions, targets }: RuleDraft): MailRuleInput {
  return {
    ...{ name: name.trim(), enabled, priority, matchMode },
    conditions: conditions.map(({ field, operator, value }) => ({ field, operator, value: value.trim() })),
    forwardTargets: targets.flatMap(({ address }) => splitAddresses(address)),
  };
}
