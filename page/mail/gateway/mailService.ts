/*
 * Sends the page's requests to the mail gateway and hands out their answers. A method builds its
 * address with `mailApiUrl`, puts ids into it through `apiPath`, and adds the headers that tell
 * whose data is meant: `inMailbox` for the mail of one mailbox, `ofLink` for a bot's request, none
 * of its own for the mailboxes of the space. Many answers then pass through the checks and
 * defaults of `answers.ts`, while others, such as threads, deliveries and single rules, go out as
 * they came. Files take their own way through `fileAt`.
 */
import { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import {
  normalizeAgentMailbox,
  normalizeMailMessage,
  normalizeMessagePage,
  requireAgentMailbox,
  requireAuthorizationApproval,
  requireDraftUpdateResponse,
  requireMailState,
  requireRegistrationView,
  resolveOutboundMode,
} from './answers';
import { mailApiUrl } from './gatewayAddress';
import type {
  AgentAuthorization,
  AgentMailbox,
  AgentMailboxRegistrationView,
  AuthorizationApproval,
  DraftUpdate,
  DraftUpdateAnswer,
  MailAttachment,
  Mailbox,
  MailDelivery,
  MailMessage,
  MailMessagePage,
  MailRule,
  MailRuleInput,
  MailThread,
  OutboundMode,
  OutgoingForward,
  OutgoingMail,
  OutgoingReply,
} from './records';

/** Mail carries attachments, so its calls may take longer than others. */
const MAIL_REQUEST_TIMEOUT_MS = 120_000;

/**
 * Fields that are left out don't narrow the list. `listMessages` then takes the first 30 messages.
 */
export interface MailMessageQuery {
  /** The agent mailbox whose mail is listed. */
  mailboxContextId: string;
  /** The name of a folder. */
  mailbox?: string;
  search?: string;
  /**
   * Only `true` filters. `false` is treated like a missing value, so it doesn't ask for the mail
   * that was read.
   */
  unread?: boolean;
  limit?: number;
  /**
   * How many messages to skip: with the default limit the second page starts at 30.
   */
  offset?: number;
  signal?: AbortSignal;
}

/**
 * The page's only client of the mail gateway. `ctx` is the id of the agent mailbox whose mail a call concerns. A call
 * fails with the REST client's error, or with a plain one when the answer makes no sense: show `getErrorMessage` of it.
 */
export const MailService = {
  // Mail of one agent mailbox

  /** Differs from the one before when anything in the mailbox has changed. */
  async getState(ctx: string, signal?: AbortSignal): Promise<string> {
    return requireMailState(await client().get(mailApiUrl('/state'), { ...inMailbox(ctx), signal }));
  },

  /** The folders. */
  async listMailboxes(ctx: string): Promise<Mailbox[]> {
    return listIn('mailboxes', await client().get(mailApiUrl('/mailboxes'), inMailbox(ctx)));
  },

  async listMessages(query: MailMessageQuery): Promise<MailMessagePage> {
    const { mailboxContextId, mailbox, search, unread, limit = 30, offset = 0, signal } = query;
    // Null keeps a parameter out of the query, so an empty search text isn't sent as a filter. The
    // offset has a default instead, because its 0 is a real value.
    const param = { mailbox: mailbox || null, search: search || null, unread: unread ? true : null, limit, offset };
    const request = { ...inMailbox(mailboxContextId), param, signal };
    return normalizeMessagePage(await client().get(mailApiUrl('/messages'), request));
  },

  async getMessage(ctx: string, id: string): Promise<MailMessage> {
    // `apiPath` encodes the id as one segment and throws on "..", so an id can't change which
    // address is called.
    return normalizeMailMessage(await client().get(mailApiUrl(apiPath`/messages/${id}`), inMailbox(ctx)));
  },

  // The messages of a thread don't go through `normalizeMailMessage`, unlike those of `getMessage`
  // and `listMessages`.
  async getThread(ctx: string, threadId: string): Promise<MailThread> {
    return client().get(mailApiUrl(apiPath`/threads/${threadId}`), inMailbox(ctx));
  },

  async getMessageDelivery(ctx: string, id: string): Promise<MailDelivery> {
    return client().get(mailApiUrl(apiPath`/messages/${id}/delivery`), inMailbox(ctx));
  },

  async sendMessage(ctx: string, mail: OutgoingMail): Promise<void> {
    await client().post(mailApiUrl('/messages'), mail, inMailbox(ctx));
  },

  async reply(ctx: string, id: string, mail: OutgoingReply): Promise<void> {
    await client().post(mailApiUrl(apiPath`/messages/${id}/reply`), mail, inMailbox(ctx));
  },

  async replyAll(ctx: string, id: string, mail: OutgoingReply): Promise<void> {
    await client().post(mailApiUrl(apiPath`/messages/${id}/reply-all`), mail, inMailbox(ctx));
  },

  async forward(ctx: string, id: string, mail: OutgoingForward): Promise<void> {
    await client().post(mailApiUrl(apiPath`/messages/${id}/forward`), mail, inMailbox(ctx));
  },

  async restoreNotJunk(ctx: string, id: string): Promise<void> {
    await client().post(mailApiUrl(apiPath`/messages/${id}/not-junk`), {}, inMailbox(ctx));
  },

  // Both lists go out in one request. To remove only, pass an empty list or `undefined` for `add`.
  async updateKeywords(ctx: string, id: string, add: string[] = [], remove: string[] = []): Promise<void> {
    const changes = { addKeywords: add, removeKeywords: remove };
    await client().patch(mailApiUrl(apiPath`/messages/${id}`), changes, inMailbox(ctx));
  },

  async deleteMessage(ctx: string, id: string): Promise<void> {
    await client().delete(mailApiUrl(apiPath`/messages/${id}`), inMailbox(ctx));
  },

  /** The mail as it came, with all its headers. */
  async getRawMessage(ctx: string, id: string): Promise<Blob> {
    // `fileAt` isn't told to expect a page here, so an answer of an HTML type is refused.
    return fileAt(apiPath`/messages/${id}/raw`, ctx);
  },

  async downloadAttachment(ctx: string, id: string, attachment: MailAttachment): Promise<Blob> {
    const { partId, contentType, filename } = attachment;
    // Type and name are searched together, because either may be the only hint: `text/html`, or a
    // file called `REPORT.HTM` with a general type. Without this, `fileAt` would refuse
    // attachments that really are pages.
    const isPage = /htm/i.test(contentType + filename);
    return fileAt(apiPath`/messages/${id}/attachments/${partId}`, ctx, isPage);
  },

  // Resolves without the new draft's id. Whoever needs it has to look the draft up in its folder.
  async createDraft(ctx: string, draft: OutgoingMail): Promise<void> {
    await client().post(mailApiUrl('/drafts'), draft, inMailbox(ctx));
  },

  async updateDraft(ctx: string, draftId: string, draft: DraftUpdate): Promise<DraftUpdateAnswer> {
    const path = apiPath`/drafts/${draftId}`;
    // The checked id and version are what a following `sendDraft` can be called with.
    return requireDraftUpdateResponse(await client().patch(mailApiUrl(path), draft, inMailbox(ctx)));
  },

  async sendDraft(ctx: string, draftId: string, draftVersion?: number): Promise<void> {
    // Without a version there is no body at all, instead of an object lacking the field.
    const body = draftVersion === undefined ? undefined : { draftVersion };
    await client().post(mailApiUrl(apiPath`/drafts/${draftId}/send`), body, inMailbox(ctx));
  },

  // The agent mailboxes of the current space

  async getAgentMailboxRegistrationView(): Promise<AgentMailboxRegistrationView> {
    return requireRegistrationView(await client().get(mailApiUrl('/agent-mailboxes')));
  },

  async listAgentMailboxes(): Promise<AgentMailbox[]> {
    // Called by name and not through `this`, so the method also works when it is passed on as a
    // bare function.
    return (await MailService.getAgentMailboxRegistrationView()).mailboxes;
  },

  async createAgentMailbox(localpart: string): Promise<AgentMailbox> {
    return requireAgentMailbox(await client().post(mailApiUrl('/agent-mailboxes'), { localpart }));
  },

  async updateAgentMailboxAutomation(id: string, outboundMode: OutboundMode): Promise<AgentMailbox> {
    const path = apiPath`/agent-mailboxes/${id}/automation`;
    // The result carries the mode that the gateway reports, not the one asked for. If the answer
    // has no known mode, `resolveOutboundMode` decides.
    return requireAgentMailbox(await client().patch(mailApiUrl(path), { outboundMode }));
  },

  // Addresses only the binding below the mailbox, whereas `deleteAgentMailbox` addresses the
  // mailbox itself.
  async revokeAgentMailboxBinding(id: string): Promise<void> {
    await client().delete(mailApiUrl(apiPath`/agent-mailboxes/${id}/binding`));
  },

  async deleteAgentMailbox(id: string): Promise<void> {
    await client().delete(mailApiUrl(apiPath`/agent-mailboxes/${id}`));
  },

  // Their forwarding rules

  async listMailRules(id: string): Promise<MailRule[]> {
    return listIn('rules', await client().get(mailApiUrl(apiPath`/agent-mailboxes/${id}/rules`)));
  },

  async createMailRule(id: string, rule: MailRuleInput): Promise<MailRule> {
    return client().post(mailApiUrl(apiPath`/agent-mailboxes/${id}/rules`), rule);
  },

  // `changes` may hold just some of a rule's fields and is sent as given.
  async updateMailRule(id: string, ruleId: string, changes: Partial<MailRuleInput>): Promise<MailRule> {
    return client().patch(mailApiUrl(apiPath`/agent-mailboxes/${id}/rules/${ruleId}`), changes);
  },

  async deleteMailRule(id: string, ruleId: string): Promise<void> {
    await client().delete(mailApiUrl(apiPath`/agent-mailboxes/${id}/rules/${ruleId}`));
  },

  // A bot's request for one. Its link names the space, and its page deals with an expired session itself.

  async getAgentAuthorization(code: string, spaceId: string): Promise<AgentAuthorization> {
    const path = apiPath`/agent-auth/requests/${code}`;
    const { request, mailboxes } = await client().get<AgentAuthorization>(mailApiUrl(path), ofLink(spaceId));
    // The mode is filled in for the request as well as for each mailbox, so a page can rely on it
    // in both. Missing mailboxes become an empty list.
    return {
      request: { ...request, outboundMode: resolveOutboundMode(request) },
      mailboxes: (mailboxes ?? []).map(normalizeAgentMailbox),
    };
  },

  async approveAgentAuthorization(
    code: string,
    mailboxId: string,
    outboundMode: OutboundMode,
    spaceId: string,
  ): Promise<AuthorizationApproval> {
    const path = apiPath`/agent-auth/requests/${code}/approve`;
    const approval = { mailboxId, outboundMode };
    // The gateway has to repeat the mailbox and the mode beside its verdict, or the approval
    // counts as failed.
    return requireAuthorizationApproval(await client().post(mailApiUrl(path), approval, ofLink(spaceId)));
  },
};

/**
 * Looked up anew at each call, so importing this module doesn't touch the client yet.
 */
const client = () => APIClient.shared;

/**
 * The mailbox is named in a header and not in the path: `/messages` is the same address for all
 * mailboxes, and without the header nothing in the request would tell them apart.
 */
const inMailbox = (ctx: string) => ({ timeout: MAIL_REQUEST_TIMEOUT_MS, headers: { 'X-Zuno-Mailbox-ID': ctx } });

/** The page that a proxy puts in place of a file would be saved, or sent with a draft, as that file. */
async function fileAt(path: string, ctx: string, isPage = false): Promise<Blob> {
  const file = await client().get<Blob>(mailApiUrl(path), { ...inMailbox(ctx), responseType: 'blob' });
  // For an attachment that is a page itself the two can't be told apart by type, so there the
  // answer is accepted.
  if (file.type.includes('html') && !isPage) throw new Error('A page came in place of a file');
  return file;
}

const ofLink = (spaceId: string) => ({ headers: { 'X-Space-ID': spaceId }, suppressAuthExpiredLogout: true });

/** An answer without the field, or without a body, lists nothing. */
function listIn<Field extends string, Item>(field: Field, answer: { [Name in Field]?: Item[] } = {}): Item[] {
  // Covers a field that is null as well as one that is missing, so callers can loop over the
  // result at once.
  return answer[field] ?? [];
}
