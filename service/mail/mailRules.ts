/*
 * Keeps the forwarding rules of mailboxes in one table and works out where an arriving letter goes
 * on to. Creating and changing both end in one storing step that checks the complete rule before
 * it writes. Matching takes a condition's field to get texts from the letter and its operator to
 * test them. A rule with a single sender in place of conditions is read as one condition, so
 * checks and matching treat both kinds alike.
 */
import { invalid, notFound } from '../domain/Refusal';
import type { Service } from '../service';
import { nextNumber, table } from '../store/table';
import { distinctAddresses, isSameAddress, requireAddresses } from './addresses';
import type { Mailbox } from './mailboxes';
import type { Letter } from './mails';
import { plainTextOf } from './mailText';

const MAX_ENTRIES = 5;

/**
 * Each entry gives a list of texts, so that operators needn't know how many places a field covers.
 * The keys are also the field names that the routes accept.
 */
export const RULE_FIELDS = {
  subject: ({ subject }: Letter) => [subject],
  body: (letter: Letter) => [plainTextOf(letter)],
  subject_or_body: (letter: Letter) => [letter.subject, plainTextOf(letter)],
  from: ({ from }: Letter) => [from],
  to: ({ to, cc }: Letter) => [...to, ...cc],
};

export const RULE_OPERATORS = {
  contains: (texts: string[], value: string) => texts.some((text) => text.toLowerCase().includes(value.toLowerCase())),
  // Negates the whole test: with subject_or_body, a word found in either text makes this false.
  not_contains: (texts: string[], value: string) => !RULE_OPERATORS.contains(texts, value),
  equals: (texts: string[], value: string) => texts.some((text) => isSameAddress(text, value)),
};

export interface RuleCondition {
  field: keyof typeof RULE_FIELDS;
  operator: keyof typeof RULE_OPERATORS;
  value: string;
}

/** Forwards the arriving mail that it matches. */
export interface MailRule {
  id: string;
  mailboxId: string;
  name: string;
  enabled: boolean;
  /** Only orders the list: every rule that matches counts. */
  priority: number;
  matchMode: 'all' | 'any';
  conditions?: RuleCondition[];
  /** What an older rule has in place of conditions. */
  matchFrom?: string;
  forwardTargets: string[];
}

export type RuleFields = Omit<MailRule, 'id' | 'mailboxId'>;

/**
 * Name and targets are empty here, which storeRule refuses, so a new rule has to bring both.
 */
const EMPTY_RULE: RuleFields = { name: '', enabled: true, priority: 0, matchMode: 'all', forwardTargets: [] };

const rules = table<MailRule>('mailRules');

/**
 * Higher priority comes first. Equal ones go by id compared as text, which puts rule-10 before
 * rule-2. The sort works on a fresh array and leaves the table as it is.
 */
export function rulesOf(service: Service, mailbox: Mailbox): MailRule[] {
  return [...rules(service).values()]
    .filter((rule) => rule.mailboxId === mailbox.id)
    .sort((a, b) => b.priority - a.priority || a.id.localeCompare(b.id));
}

export function getRule(service: Service, mailbox: Mailbox, id: string): MailRule {
  const rule = rulesOf(service, mailbox).find((each) => each.id === id);
  if (!rule) throw notFound('entry');
  return rule;
}

export function createRule(service: Service, mailbox: Mailbox, fields: Partial<RuleFields>): MailRule {
  const id = `rule-${nextNumber(service, 'mailRule')}`;
  // The id and mailbox come last in the spread, so nothing in the fields can replace them.
  return storeRule(service, { ...EMPTY_RULE, ...fields, id, mailboxId: mailbox.id });
}

export function changeRule(service: Service, rule: MailRule, changes: Partial<RuleFields>): MailRule {
  // Merges into a new object, so a refused change leaves the stored rule as it was. A key present
  // with the value undefined still overwrites the old value.
  return storeRule(service, { ...rule, ...changes });
}

function storeRule(service: Service, rule: MailRule): MailRule {
  const { name, forwardTargets } = rule;
  if (!name) throw invalid('name');
  if (!isListLength(conditionsOf(rule).length)) throw invalid('conditions');
  if (!isListLength(forwardTargets.length)) throw invalid('forwardTargets');
  requireAddresses(forwardTargets);
  rules(service).set(rule.id, rule);
  return rule;
}

/**
 * Zero is refused for a reason: under matchMode 'all', a rule without conditions would match every
 * letter, as every() is true for an empty list.
 */
const isListLength = (length: number) => length >= 1 && length <= MAX_ENTRIES;

export function deleteRule(service: Service, rule: MailRule): void {
  rules(service).delete(rule.id);
}

export function ruleRecord({ mailboxId, ...record }: MailRule) {
  return record;
}

function conditionsOf({ conditions, matchFrom }: MailRule): RuleCondition[] {
  // Conditions win over matchFrom as soon as the list exists, even if it is empty.
  if (conditions) return conditions;
  return matchFrom ? [{ field: 'from', operator: 'equals', value: matchFrom }] : [];
}

/** Where the mailbox's rules forward this letter to. Two rules with one target forward it once. */
export function forwardTargetsOf(service: Service, mailbox: Mailbox, letter: Letter): string[] {
  const matching = rulesOf(service, mailbox).filter((rule) => rule.enabled && matches(rule, letter));
  return distinctAddresses(matching.flatMap((rule) => rule.forwardTargets));
}

function matches(rule: MailRule, letter: Letter): boolean {
  const holds = ({ field, operator, value }: RuleCondition) =>
    RULE_OPERATORS[operator](RULE_FIELDS[field](letter), value);
  return rule.matchMode === 'any' ? conditionsOf(rule).some(holds) : conditionsOf(rule).every(holds);
}
