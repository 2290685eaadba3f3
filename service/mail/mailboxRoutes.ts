/*
 * Connects the web routes for mailboxes, forwarding rules and bot authorizations to the functions
 * that do the work. Small helpers look up what the path names, and rules are reached through their
 * mailbox. Lookups of mailboxes go by the caller's uid and space, for which the call itself serves
 * as the Place. Other helpers read the body into rule fields and conditions.
 */
import type { Call, RouteSet } from '../http/api';
import type { Fields } from '../http/Fields';
import { choiceIn } from '../http/requestParts';
import { approve, authorizationRecord, getAuthorization } from './authorizations';
import {
  createMailbox,
  deleteMailbox,
  disconnect,
  getOwnMailbox,
  mailboxRecord,
  registrationRecord,
  setOutboundMode,
} from './mailboxes';
import {
  changeRule,
  createRule,
  deleteRule,
  getRule,
  RULE_FIELDS,
  RULE_OPERATORS,
  type RuleFields,
  ruleRecord,
  rulesOf,
} from './mailRules';
import { addressesIn, outboundModeIn } from './requests';
import { rememberPage } from './setupPrompt';

const MAX_NAME_LENGTH = 100;
const MAX_VALUE_LENGTH = 500;

/** The caller's mailboxes in the current space, their rules, and the bots that ask for one. */
export function mailboxRoutes(api: RouteSet): void {
  api.get('agent-mailboxes', (call) => {
    rememberPage(call);
    return registrationRecord(call.service, call);
  });
  api.post('agent-mailboxes', (call) =>
    mailboxRecord(call.service, createMailbox(call.service, call, call.body.text('localpart'))),
  );
  // The row is kept and marked, so the address stays taken. A mailbox that isn't deletable is
  // refused before anything changes.
  api.delete('agent-mailboxes/:id', (call) => deleteMailbox(mailboxIn(call)));
  // Also puts the outbound mode back to manual_confirmation, so a bot connected later doesn't
  // inherit automatic sending from this one.
  api.delete('agent-mailboxes/:id/binding', (call) => disconnect(mailboxIn(call)));
  api.patch('agent-mailboxes/:id/automation', (call) => {
    const mailbox = mailboxIn(call);
    // Throws a 409 while no bot is connected, and then the mode stays unchanged.
    setOutboundMode(mailbox, outboundModeIn(call.body));
    return mailboxRecord(call.service, mailbox);
  });

  const rules = 'agent-mailboxes/:id/rules';
  api.get(rules, (call) => ({ rules: rulesOf(call.service, mailboxIn(call)).map(ruleRecord) }));
  api.post(rules, (call) => ruleRecord(createRule(call.service, mailboxIn(call), ruleFieldsIn(call.body))));
  api.patch(`${rules}/:ruleId`, (call) => ruleRecord(changeRule(call.service, ruleIn(call), ruleFieldsIn(call.body))));
  api.delete(`${rules}/:ruleId`, (call) => deleteRule(call.service, ruleIn(call)));

  api.get('agent-auth/requests/:code', (call) => authorizationRecord(call.service, authorizationIn(call)));
  api.post('agent-auth/requests/:code/approve', (call) => {
    // Request, mode and mailbox are all read before approve runs, so a failure in any of them
    // leaves the request unapproved.
    const [request, outboundMode] = [authorizationIn(call), outboundModeIn(call.body)];
    const mailbox = getOwnMailbox(call.service, call, call.body.text('mailboxId'));
    approve(request, mailbox, outboundMode);
    return { approved: true, mailboxId: mailbox.id, outboundMode };
  });
}

/**
 * Someone else's mailbox, a deleted one and one in another space all end in the same notFound as
 * an id that doesn't exist.
 */
const mailboxIn = (call: Call) => getOwnMailbox(call.service, call, call.param('id'));

/**
 * Searches among this mailbox's rules alone, so a rule id under the wrong mailbox isn't found.
 */
const ruleIn = (call: Call) => getRule(call.service, mailboxIn(call), call.param('ruleId'));

const authorizationIn = (call: Call) => getAuthorization(call.service, call, call.param('code'));

/** Only what the request names. New conditions take the place of an older rule's sender. */
function ruleFieldsIn(body: Fields): Partial<RuleFields> {
  // Spreading false adds no key, so a patch with just a name leaves the other fields alone when
  // changeRule merges it. For conditions, matchFrom is deliberately a key with the value
  // undefined, since leaving it out would keep the old sender in the merged rule.
  return {
    ...(body.has('name') && { name: body.text('name', MAX_NAME_LENGTH).trim() }),
    ...(body.has('enabled') && { enabled: body.optionalFlag('enabled') === 1 }),
    ...(body.has('priority') && { priority: body.count('priority') }),
    ...(body.has('matchMode') && { matchMode: choiceIn(body, 'matchMode', ['all', 'any']) }),
    ...(body.has('conditions') && { conditions: body.items('conditions').map(conditionIn), matchFrom: undefined }),
    ...(body.has('forwardTargets') && { forwardTargets: addressesIn(body, 'forwardTargets') }),
  };
}

/**
 * Field and operator are chosen from the keys of the rule tables, so an entry added there is
 * accepted here without a change.
 */
function conditionIn(fields: Fields) {
  return {
    field: choiceIn(fields, 'field', keysOf(RULE_FIELDS)),
    operator: choiceIn(fields, 'operator', keysOf(RULE_OPERATORS)),
    value: fields.text('value', MAX_VALUE_LENGTH).trim(),
  };
}

/**
 * Object.keys is typed as string[], hence the cast. It holds as long as the record has no keys
 * beyond its declared type.
 */
const keysOf = <Key extends string>(record: Record<Key, unknown>) => Object.keys(record) as Key[];
