/*
 * Maps the activation of a control to a usage event name by means of a rule table built once, when
 * the module loads. `clicks` expands one event name and a list of test ids into one rule per id,
 * and `TRACK_RULES` strings those rules together. `buildIndex` groups a rule list by test id so
 * that a lookup needs no scan of the table, and `matchRoute` tells whether a rule's route
 * condition holds for a path. The functions change nothing outside themselves.
 */
import type { TrackProps } from '../eventRecord';

/**
 * Every rule in the table below asks for `click`; the other two values serve rules that are
 * written without `clicks`.
 */
export type Activation = 'click' | 'submit' | 'keydown';

/** Names the event of a control that carries no `data-track` of its own. A condition that is absent always holds. */
export interface TrackRule {
  /**
   * An empty name switches the rule off, because `buildIndex` leaves such a rule out.
   */
  event: string;
  /**
   * Serves as the key in the index. A rule without it cannot be looked up by id and lands in
   * `loose`.
   */
  testid?: string;
  on?: Activation;
  /**
   * One path prefix or several, of which a single match is enough.
   */
  route?: string | readonly string[];
  role?: string;
  closestTestid?: string;
  /**
   * Fixed properties tell apart controls that share an event name, as `method: 'bot'` and `method:
   * 'manual'` do for `market_publish_method_selected`.
   */
  props?: TrackProps;
}

/**
 * A rule with an event name stands in exactly one of the two parts, so a full search has to look
 * at the list for the test id and at `loose`.
 */
export interface TrackIndex {
  /**
   * The value is a list because several rules may name the same test id and differ in another
   * condition, such as the route. They keep the order of the input.
   */
  byTestid: ReadonlyMap<string, readonly TrackRule[]>;
  loose: readonly TrackRule[];
}

/**
 * Reads the rules once and leaves the input untouched. Duplicates are neither merged nor rejected,
 * so two equal rules both end up in the index.
 */
export function buildIndex(rules: readonly TrackRule[]): TrackIndex {
  const byTestid = new Map<string, TrackRule[]>();
  const loose: TrackRule[] = [];
  for (const rule of rules.filter(({ event }) => event)) {
    // An empty `testid` counts as absent. Each further rule for an id replaces its list by a
    // longer copy: rules A and B for one id give `[A]`, then `[A, B]`.
    if (rule.testid) byTestid.set(rule.testid, [...(byTestid.get(rule.testid) ?? []), rule]);
    else loose.push(rule);
  }
  return { byTestid, loose };
}

/**
 * Compares whole path segments, not bare string prefixes: the route `/d` holds for `/d` and
 * `/d/7`, but not for `/docs`.
 */
export function matchRoute(route: TrackRule['route'], path: string): boolean {
  // An absent route and an empty string hold everywhere. An empty list does not get out here, and
  // as `some` finds nothing in it, such a rule matches no path.
  if (!route) return true;
  // Wrapping and flattening gives a list for both forms of `route`. The slash is added only where
  // it is missing, so `/` stays `/` and covers each path that begins with a slash, instead of
  // becoming `//`.
  return [route].flat().some((one) => path === one || path.startsWith(one.endsWith('/') ? one : `${one}/`));
}

/**
 * Makes one rule per test id, in the order given. An empty list of ids yields no rule.
 */
function clicks(event: string, testids: string[], more: Pick<TrackRule, 'route' | 'props'> = {}): TrackRule[] {
  // The rules of one call share the same `props` and `route` objects, so changing them through one
  // rule would change its siblings too.
  return testids.map((testid) => ({ event, testid, on: 'click', ...more }));
}

/**
 * Two entries are needed because prefixes are compared from the start of the path: `/ppt/d/7` does
 * not begin with `/d/`.
 */
const DOCUMENT_ROUTES = ['/d', '/ppt/d'];

/**
 * Since each entry comes from `clicks` with a test id, an index of this table has an empty
 * `loose`. Several calls may repeat an event name, but a test id repeated here would give its
 * control two candidate rules. The `route` option confines a test id to one area of the app, as it
 * does for `toolbar-search`.
 */
export const TRACK_RULES: readonly TrackRule[] = [
  // Summary
  ...clicks('channel_summary_panel_opened', ['summary-chat-panel-header-btn']),
  ...clicks('smart_summary_edit_opened', ['summary-detail-edit-btn']),
  ...clicks('smart_summary_regenerate_dialog_opened', ['summary-detail-regenerate-btn']),
  ...clicks('smart_summary_delete_dialog_opened', ['summary-detail-delete-btn']),
  ...clicks('smart_summary_agent_new_session', ['summary-agent-new-session-btn']),
  // Messages and composer
  ...clicks('message_forward_panel_opened', ['ctx-message-forward']),
  ...clicks('message_multiselect_started', ['ctx-message-multiselect']),
  ...clicks('message_multiselect_forward_panel_opened', ['multiselect-forward-btn', 'multiselect-mergeforward-btn']),
  ...clicks('message_multiselect_delete_dialog_opened', ['multiselect-delete-btn']),
  ...clicks('channel_search_opened', ['channel-search-entry']),
  ...clicks('input_sticker_sent', ['input-sticker-item']),
  ...clicks('input_attachment_clicked', ['input-attachment-btn']),
  // Groups and webhooks
  ...clicks('group_member_add_dialog_opened', ['group-member-add-btn']),
  ...clicks('group_member_remove_dialog_opened', ['group-member-remove-btn']),
  ...clicks('group_md_preview_toggled', ['group-md-preview-btn']),
  ...clicks('webhook_create_dialog_opened', ['webhook-create-btn']),
  ...clicks('webhook_edit_dialog_opened', ['webhook-edit-btn']),
  ...clicks('group_admin_add_dialog_opened', ['group-add-manager-btn']),
  ...clicks('group_bot_admin_add_dialog_opened', ['group-add-bot-admin-btn']),
  ...clicks('group_dissolve_dialog_opened', ['group-disband-btn']),
  ...clicks('group_bot_admin_remove_dialog_opened', ['group-bot-admin-remove-btn']),
  // Markets
  ...clicks('market_publish_entry_clicked', ['mcp-publish-entry', 'skill-publish-entry']),
  ...clicks('market_publish_method_selected', ['mcp-publish-method-bot'], { props: { method: 'bot' } }),
  ...clicks('market_publish_method_selected', ['mcp-publish-method-manual'], { props: { method: 'manual' } }),
  ...clicks('market_publish_method_selected', ['skill-publish-method-bot'], { props: { method: 'bot' } }),
  ...clicks('market_publish_method_selected', ['skill-publish-method-manual'], { props: { method: 'manual' } }),
  // Onboarding and navigation
  ...clicks('onboarding_opensource_clicked', ['onboarding-opensource-link']),
  ...clicks('onboarding_about_clicked', ['onboarding-about-link']),
  ...clicks('my_info_opened', ['nav-user-avatar']),
  // Agent-runtime workspace and tasks
  ...clicks('workspace_switcher_opened', ['skein-sidebar-ws-switcher']),
  ...clicks('workspace_create_clicked', ['skein-sidebar-ws-create', 'skein-sidebar-ws-create-empty']),
  ...clicks('task_create_dialog_opened', [
    'skein-sidebar-new-issue',
    'skein-issue-board-new-issue',
    'skein-issue-board-empty-new-issue',
  ]),
  ...clicks('task_board_segment_switched', [
    'skein-issue-scope-all',
    'skein-issue-scope-members',
    'skein-issue-scope-agents',
  ]),
  ...clicks('task_board_view_switched', [
    'skein-issue-view-board',
    'skein-issue-view-grouped',
    'skein-issue-view-list',
  ]),
  ...clicks('task_edit_properties_opened', ['skein-idp-menu-edit-props']),
  ...clicks('task_subtask_create_dialog_opened', ['skein-idp-menu-new-subtask', 'skein-idp-subissue-add']),
  ...clicks('task_delete_dialog_opened', ['skein-idp-menu-delete']),
  // Automations and projects
  ...clicks('automation_create_dialog_opened', ['automation-create-btn', 'automation-create-btn-empty'], {
    route: '/skein',
  }),
  ...clicks('automation_trigger_add_dialog_opened', ['automation-trigger-add-btn'], { route: '/skein' }),
  ...clicks('automation_trigger_edit_dialog_opened', ['automation-trigger-edit-btn'], { route: '/skein' }),
  ...clicks('automation_trigger_delete_dialog_opened', ['automation-trigger-delete-btn'], { route: '/skein' }),
  ...clicks('automation_delete_dialog_opened', ['automation-delete-btn'], { route: '/skein' }),
  ...clicks('project_view_switched', ['project-view-list', 'project-view-card'], { route: '/skein' }),
  ...clicks('project_searched', ['project-search-input'], { route: '/skein' }),
  ...clicks('project_create_dialog_opened', ['project-create-btn', 'project-create-btn-empty'], { route: '/skein' }),
  ...clicks('project_delete_dialog_opened', ['project-row-delete-btn'], { route: '/skein' }),
  // Expert teams
  ...clicks('expert_team_tab_switched', ['skein-squad-scope-mine', 'skein-squad-scope-all']),
  ...clicks('expert_team_filtered', [
    'skein-squad-filter-leader',
    'skein-squad-filter-creator',
    'skein-squad-filter-clear',
    'skein-squad-sort-name',
    'skein-squad-sort-members',
    'skein-squad-sort-created',
    'skein-squad-sort-dir',
  ]),
  ...clicks('expert_team_create_dialog_opened', ['skein-squad-create-btn']),
  ...clicks('expert_team_member_add_dialog_opened', ['skein-squad-add-member-btn']),
  ...clicks('expert_team_instruction_edit_opened', ['skein-squad-instruction-editor']),
  ...clicks('expert_team_archive_dialog_opened', ['skein-squad-archive-btn']),
  ...clicks('expert_team_delete_dialog_opened', ['skein-squad-row-delete-btn']),
  // Experts
  ...clicks('expert_tab_switched', ['skein-agent-scope-mine', 'skein-agent-scope-all', 'skein-agent-scope-archived']),
  ...clicks('expert_searched', ['skein-agent-search-input']),
  ...clicks('expert_create_dialog_opened', ['skein-agent-create-btn']),
  ...clicks('expert_run_history_viewed', ['skein-agent-tab-profile']),
  ...clicks('expert_skill_add_dialog_opened', ['skein-agent-add-skill-btn']),
  ...clicks('expert_env_var_add_dialog_opened', ['skein-agent-add-env-btn']),
  ...clicks('expert_archive_dialog_opened', ['skein-agent-archive-btn']),
  // Personal runtime and skills
  ...clicks('runtime_add_computer_dialog_opened', ['runtime-add-computer-btn'], { route: '/personal' }),
  ...clicks('runtime_machine_rename_dialog_opened', ['runtime-rename-btn'], { route: '/personal' }),
  ...clicks('skill_create_dialog_opened', ['skill-create-btn'], { route: '/personal' }),
  ...clicks('skill_file_opened', ['skill-file-tree-item'], { route: '/personal' }),
  ...clicks('skill_delete_dialog_opened', ['skill-delete-btn'], { route: '/personal' }),
  // Documents
  ...clicks('document_comment_input_opened', ['comment-bubble-start'], { route: DOCUMENT_ROUTES }),
  ...clicks('document_open_in_new_page', ['doc-more-item-open-new-page']),
  ...clicks('document_history_viewed', ['doc-more-item-history']),
  ...clicks('document_outline_toggled', ['doc-outline-toggle']),
  ...clicks('document_insert_used', [
    'doc-insert-image',
    'doc-insert-file',
    'doc-insert-table',
    'doc-insert-bookmark',
    'doc-insert-emoji',
    'doc-insert-mention',
    'doc-insert-details',
    'doc-insert-callout',
    'doc-insert-formula-inline',
    'doc-insert-formula-block',
    'doc-insert-link',
  ]),
  ...clicks('whiteboard_find_on_canvas', ['toolbar-search'], { route: DOCUMENT_ROUTES }),
];
