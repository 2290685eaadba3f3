/*
 * Names the event of a request from the fields of its JSON body, for paths where one endpoint
 * serves several actions. The table below is indexed once; a body is then parsed only if some rule
 * fits the request's method and path. The outcome is an event name or undefined, and the caller
 * decides by the response whether to report it.
 */
import { isJsonObject } from '@/imClient/frames';
import { guarded } from '../guarded';
import { buildRequestIndex, matchingRules, type RequestIndex, type RequestRule, rawPathname } from './pathPattern';

/**
 * Compared with the string's `length`, so it counts UTF-16 units; a body of exactly 65,536 still
 * passes.
 */
const MAX_BODY_BYTES = 64 * 1024;

interface Discriminator {
  event: string;
  hasKeys?: string[];
  equals?: { key: string; values: unknown[] };
}

/** Tells apart, by their body, the things that one request path can do. The first discriminator that hits wins. */
export interface BodyRule extends RequestRule {
  discriminators: Discriminator[];
  fallbackEvent?: string;
}

export const buildBodyIndex = buildRequestIndex<BodyRule>;

export function computeBodyEvent(index: RequestIndex<BodyRule>, method: string, url: string, body: unknown) {
  if (typeof body !== 'string' || body.length > MAX_BODY_BYTES) return undefined;
  const candidates = matchingRules(index, method, rawPathname(url));
  // Malformed JSON gives undefined here and so no event, not even a rule's fallback.
  const parsed: unknown = candidates.length > 0 && guarded(() => JSON.parse(body));
  if (!isJsonObject(parsed)) return undefined;
  const fields = new Map(Object.entries(parsed));
  // Candidates come with the most exact pattern first; one with neither a hit nor a fallback
  // leaves the choice to the next.
  return candidates
    .map((rule) => rule.discriminators.find((one) => discriminatorHits(one, fields))?.event ?? rule.fallbackEvent)
    .find(Boolean);
}

function discriminatorHits({ hasKeys, equals }: Discriminator, fields: Map<string, unknown>): boolean {
  // Both checks below count a missing condition as met, so without this line an empty
  // discriminator would hit every body.
  if (!hasKeys && !equals) return false;
  const hasAll = hasKeys?.every((key) => fields.has(key) && fields.get(key) !== null) ?? true;
  // `includes` doesn't convert types: `save: 1` hits the value 1, `save: true` doesn't.
  return hasAll && (equals?.values.includes(fields.get(equals.key)) ?? true);
}

const has = (event: string, ...hasKeys: string[]): Discriminator => ({ event, hasKeys });

function rule(method: string, path: string, discriminators: Discriminator[], fallbackEvent?: string): BodyRule {
  return { method, path, discriminators, fallbackEvent };
}

const GROUP = '/api/v1/groups/:id';
const THREAD = `${GROUP}/threads/:seg`;
const WEBHOOK = [has('webhook_enabled_toggled', 'status')];
const SETTING = [
  has('conversation_remark_edited', 'remark'),
  { event: 'conversation_saved_to_contacts', equals: { key: 'save', values: [1] } },
];
/**
 * The order decides when a body has several of these keys: `status` together with `priority` is a
 * status change. Null counts as absent, so a body with only `assignee_id: null` and
 * `assignee_type: null` ends at the fallback `task_detail_edited`.
 */
const TASK = [
  has('task_status_changed', 'status'),
  has('task_priority_changed', 'priority'),
  has('task_assignee_changed', 'assignee_id', 'assignee_type'),
  has('task_project_changed', 'project_id'),
];

export const BODY_RULES: readonly BodyRule[] = [
  rule('PUT', GROUP, [has('group_name_edited', 'name'), has('group_announcement_edited', 'notice')]),
  rule('PUT', THREAD, [has('group_name_edited', 'name')]),
  rule('PUT', `${GROUP}/incoming-webhooks/:id`, WEBHOOK, 'webhook_edited'),
  rule('PUT', `${THREAD}/incoming-webhooks/:id`, WEBHOOK, 'webhook_edited'),
  rule('PUT', `${GROUP}/setting`, SETTING),
  rule('PUT', '/api/v1/users/:id/setting', SETTING),
  rule('PUT', `${THREAD}/setting`, SETTING),
  rule('POST', '/convoy/api/v1/issues', [has('task_subtask_created', 'parent_issue_id')], 'task_created'),
  rule('PUT', '/convoy/api/v1/issues/:id', TASK, 'task_detail_edited'),
  rule('PATCH', '/convoy/api/v1/autopilots/:id', [
    { event: 'automation_enabled_toggled', equals: { key: 'status', values: ['active', 'paused'] } },
    has('automation_instruction_saved', 'description'),
    has('automation_renamed', 'title'),
    has('automation_executor_changed', 'assignee_type', 'assignee_id'),
    has('automation_target_project_changed', 'project_id'),
  ]),
  rule('PATCH', '/convoy/api/v1/autopilots/:id/triggers/:id', [
    has('automation_trigger_edited', 'cron_expression'),
    has('automation_trigger_toggled', 'enabled'),
  ]),
  rule('PATCH', '/convoy/api/v1/runtimes/:id', [has('runtime_machine_renamed', 'name')]),
  rule(
    'POST',
    '/convoy/api/v1/webhook-subscriptions',
    [has('project_webhook_added', 'project_id')],
    'workspace_webhook_added',
  ),
];
