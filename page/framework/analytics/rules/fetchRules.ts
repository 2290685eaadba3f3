/*
 * Names the event of a request from its method and path alone. The table is indexed once, and a
 * lookup takes the most exact pattern that fits, without trying wider ones after it. The caller
 * asks here only for successful requests whose body hasn't already given an event. Operations that
 * depend on the body, such as `PUT /api/v1/groups/:id`, have no entry here and are named by the
 * body rules.
 */
import { buildRequestIndex, matchingRules, type RequestIndex, type RequestRule } from './pathPattern';

/** Names the event of a successful request. */
export interface FetchRule extends RequestRule {
  /**
   * Reaches the tracker as it stands, without properties, unless it is `FETCH_IGNORE`.
   */
  event: string;
}

/** As a rule's event: the requests that this rule matches best are not tracked. */
export const FETCH_IGNORE = '__ignore__';

/**
 * Only the rule type is fixed here; the shared builder copies the rules, so the table itself keeps
 * its order.
 */
export const buildFetchIndex = buildRequestIndex<FetchRule>;

/**
 * Gives undefined both when nothing fits and when the best rule is the ignoring one, so callers
 * need not know that marker. With `/a/:id` as `wide` and `/a/own` ignored, `/a/1` gives `wide` and
 * `/a/own` gives undefined.
 */
export function matchFetchEvent(index: RequestIndex<FetchRule>, method: string, path: string): string | undefined {
  // Relies on the index order, in which patterns with fewer wildcards come first.
  const [best] = matchingRules(index, method, path);
  return best?.event === FETCH_IGNORE ? undefined : best?.event;
}

const rule = (method: string, path: string, event: string): FetchRule => ({ method, path, event });

/**
 * A pattern fits only paths with the same number of segments, so an entry for a group doesn't
 * cover its threads; that is why the webhook operations are listed once for groups and once for
 * threads, under the same event names. `:id` and `:seg` behave alike, and two `:id` in one path
 * may stand for different values. Table order matters only between patterns of one method that fit
 * the same path with equally many wildcards.
 */
export const FETCH_RULES: readonly FetchRule[] = [
  // Account and messages
  rule('POST', '/api/v1/user/login', 'user_login'),
  rule('POST', '/api/v1/user/emaillogin', 'user_login'),
  rule('DELETE', '/api/v1/message', 'message_multiselect_deleted'),
  // Groups and their webhooks
  rule('POST', '/api/v1/groups/:id/members', 'group_member_added'),
  rule('DELETE', '/api/v1/groups/:id/members', 'group_member_removed'),
  rule('POST', '/api/v1/groups/:id/transfer/:id', 'group_transferred'),
  rule('PUT', '/api/v1/groups/:id/md', 'group_md_edited'),
  rule('PUT', '/api/v1/groups/:id/threads/:seg/md', 'group_md_edited'),
  rule('POST', '/api/v1/groups/:id/incoming-webhooks', 'webhook_created'),
  rule('POST', '/api/v1/groups/:id/incoming-webhooks/:id/regenerate', 'webhook_url_reset'),
  rule('POST', '/api/v1/groups/:id/incoming-webhooks/:id/test', 'webhook_tested'),
  rule('DELETE', '/api/v1/groups/:id/incoming-webhooks/:id', 'webhook_deleted'),
  rule('POST', '/api/v1/groups/:id/threads/:seg/incoming-webhooks', 'webhook_created'),
  rule('POST', '/api/v1/groups/:id/threads/:seg/incoming-webhooks/:id/regenerate', 'webhook_url_reset'),
  rule('POST', '/api/v1/groups/:id/threads/:seg/incoming-webhooks/:id/test', 'webhook_tested'),
  rule('DELETE', '/api/v1/groups/:id/threads/:seg/incoming-webhooks/:id', 'webhook_deleted'),
  rule('POST', '/api/v1/groups/:id/managers', 'group_admin_added'),
  rule('DELETE', '/api/v1/groups/:id/managers', 'group_admin_removed'),
  rule('PUT', '/api/v1/groups/:id/bot_admin/:id', 'group_bot_admin_added'),
  rule('DELETE', '/api/v1/groups/:id/bot_admin/:id', 'group_bot_admin_removed'),
  rule('DELETE', '/api/v1/groups/:id/disband', 'group_dissolved'),
  rule('PUT', '/api/v1/groups/:id/members/:id', 'group_nickname_edited'),
  // Contacts, language, secrets and logout
  rule('POST', '/api/v1/friend/apply', 'contact_add_friend_clicked'),
  rule('POST', '/api/v1/friend/sure', 'contact_add_friend_succeeded'),
  rule('PUT', '/api/v1/user/language', 'language_switched'),
  rule('POST', '/api/v1/manager/secrets', 'settings_secrets_configured'),
  rule('PUT', '/api/v1/manager/secrets/:id', 'settings_secrets_configured'),
  rule('DELETE', '/api/v1/manager/secrets/:id', 'settings_secrets_deleted'),
  rule('POST', '/v1/auth/oidc/:seg/logout', 'user_logout'),
  // Agent-runtime service
  rule('POST', '/convoy/api/v1/workspaces', 'workspace_created'),
  rule('POST', '/convoy/api/v1/issues/:id/comments', 'task_commented'),
  rule('DELETE', '/convoy/api/v1/issues/:id', 'task_deleted'),
  rule('POST', '/convoy/api/v1/projects', 'project_created'),
  rule('DELETE', '/convoy/api/v1/projects/:id', 'project_deleted'),
  rule('POST', '/convoy/api/v1/autopilots', 'automation_created'),
  rule('DELETE', '/convoy/api/v1/autopilots/:id', 'automation_deleted'),
  rule('POST', '/convoy/api/v1/autopilots/:id/trigger', 'automation_run_manually'),
  rule('POST', '/convoy/api/v1/autopilots/:id/triggers', 'automation_trigger_added'),
  rule('DELETE', '/convoy/api/v1/autopilots/:id/triggers/:id', 'automation_trigger_deleted'),
  rule('POST', '/convoy/api/v1/agents', 'expert_created'),
  rule('POST', '/convoy/api/v1/agents/:id/restore', 'expert_unarchived'),
  rule('POST', '/convoy/api/v1/squads', 'expert_team_created'),
  rule('DELETE', '/convoy/api/v1/squads/:id/members', 'expert_team_member_removed'),
  rule('PATCH', '/convoy/api/v1/workspaces/:id', 'workspace_general_saved'),
  rule('POST', '/convoy/api/v1/workspaces/:id/zuno-members', 'workspace_member_added'),
  rule('PATCH', '/convoy/api/v1/workspaces/:id/members/:id', 'workspace_member_role_changed'),
  rule('DELETE', '/convoy/api/v1/workspaces/:id/members/:id', 'workspace_member_removed'),
  rule('POST', '/convoy/api/v1/runtimes/:id/local-skills', 'skill_runtime_skills_pulled'),
  rule('PUT', '/convoy/api/v1/skills/:id', 'skill_saved'),
  rule('DELETE', '/convoy/api/v1/skills/:id', 'skill_deleted'),
  rule('POST', '/convoy/api/v1/skills', 'skill_created'),
  rule('POST', '/convoy/api/v1/skills/import', 'skill_created'),
  // Markets
  rule('GET', '/market/api/v1/plugins/versions', 'market_skill_version_history_viewed'),
  rule('POST', '/market/api/v1/plugins/import', 'market_manual_publish_submitted'),
];
