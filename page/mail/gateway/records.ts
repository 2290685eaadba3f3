// What the mail gateway and the page exchange, with the gateway's own field names.

/** Whether an agent's outgoing mail waits for its owner's approval or goes out at once. */
export type OutboundMode = 'manual_confirmation' | 'automatic_send';

export type ConnectState = 'unconnected' | 'connected' | 'suspended';

/** An address of the space to which a bot can be bound. Its id is also the context of every call about its mail. */
export interface AgentMailbox {
  id: string;
  address: string;
  connectState: ConnectState;
  outboundMode: OutboundMode;
  /** The older form of the outbound mode. */
  autoReplyEnabled?: boolean;
  /** The user id of the bound bot. */
  botId?: string;
  botProfile?: string;
  /** The display name of the bound bot. */
  agentName?: string;
  deletable?: boolean;
}

export interface AgentMailboxRegistrationView {
  mailboxes: AgentMailbox[];
  registeredCount: number;
  /** How many agent mailboxes the space may have. */
  maxMailboxes: number;
  /** The domain of new addresses. */
  addressDomain: string;
}

export type MailboxRole = 'inbox' | 'starred' | 'sent' | 'drafts' | 'trash' | 'junk' | 'archive';

/** A folder of an agent mailbox. Lists of messages name it by its `name`. */
export interface Mailbox {
  id: string;
  name: string;
  role?: string;
  total: number;
  unread: number;
}

export type DeliveryStatus = 'sending' | 'delivered' | 'partially_delivered' | 'not_delivered';

export interface DeliverySummary {
  status: DeliveryStatus;
  /** Counts of recipients. */
  total: number;
  delivered: number;
}

export interface DeliveryRecipient {
  address: string;
  status: Exclude<DeliveryStatus, 'partially_delivered'>;
  /** "recipient_server_rejected", "delivery_timed_out", "recipient_suppressed", "delivery_failed" or one to come. */
  reasonCode?: string;
  technicalDetail?: string;
}

export interface MailDelivery extends DeliverySummary {
  recipients: DeliveryRecipient[];
}

export interface MailAttachment {
  /** The attachment's part in the message. */
  partId: string;
  filename: string;
  contentType: string;
  /** In bytes. */
  size: number;
}

/** A draft that the agent wrote. */
export interface AgentDraft {
  draftId: string;
  draftVersion: number;
  /** "agent_reply_draft", for example. */
  draftType: string;
  threadId?: string;
}

/** Why a draft is held for the owner's review. */
export interface PolicyReview {
  draftId: string;
  draftVersion: number;
  /** "inbound_auto_reply" for an automatic reply; any other value is a send that the owner asked for. */
  source: string;
  reasons: { code: string; title: string; description: string }[];
}

/** Lists hold messages without their bodies. */
export interface MailMessage {
  id: string;
  threadId?: string;
  from: string;
  /** Shown in place of `from`, which then only passed the mail on. */
  originalFrom?: string;
  /** Who sent it on the sender's behalf. */
  sentBy?: string;
  to: string[];
  cc?: string[];
  bcc?: string[];
  subject: string;
  preview: string;
  bodyText?: string;
  bodyHtml?: string;
  /** When it arrived or was sent. */
  receivedAt: string;
  unread: boolean;
  /** "\Seen" marks a read message, "\Flagged" a starred one. */
  keywords: string[];
  attachments: MailAttachment[];
  /** Not every attachment could be listed. */
  attachmentsTruncated?: boolean;
  delivery?: DeliverySummary;
  agentDraft?: AgentDraft;
  policy?: PolicyReview;
}

export interface MailMessagePage {
  messages?: MailMessage[];
  /** The number of all matches. */
  total?: number;
}

export interface MailThread {
  messages: Pick<MailMessage, 'id'>[];
}

export interface OutgoingAttachment {
  filename: string;
  contentType: string;
  /** The bytes in Base64. */
  content: string;
}

/** All that a reply carries: the gateway takes its recipients and its subject from the source. */
export interface OutgoingReply {
  text: string;
  /** Empty when the mail goes as plain text. */
  html: string;
  attachments: OutgoingAttachment[];
}

export interface OutgoingForward extends OutgoingReply {
  to: string[];
}

export interface OutgoingMail extends OutgoingForward {
  cc: string[];
  bcc: string[];
  subject: string;
}

export interface DraftUpdate extends OutgoingMail {
  /** The version that the client saw last. */
  draftVersion?: number;
}

export interface DraftUpdateAnswer {
  id: string;
  draftVersion: number;
}

export type MailRuleField = 'subject' | 'body' | 'subject_or_body' | 'from' | 'to';

export interface MailRuleCondition {
  field: MailRuleField;
  operator: 'contains' | 'not_contains' | 'equals';
  value: string;
}

/** What a client stores of a forwarding rule. */
export interface MailRuleInput {
  name: string;
  enabled: boolean;
  priority: number;
  matchMode: 'all' | 'any';
  conditions: MailRuleCondition[];
  forwardTargets: string[];
}

/** An older rule has no conditions, but a sender or a subject to match. */
export interface MailRule extends Omit<MailRuleInput, 'matchMode' | 'conditions'> {
  id: string;
  matchMode?: MailRuleInput['matchMode'];
  conditions?: MailRuleCondition[];
  matchFrom?: string;
  matchSubject?: string;
}

/** A bot's request to be connected to an agent mailbox. */
export interface AgentAuthorizationRequest {
  /** "pending", "approved", "exchanged", "denied" or one to come. */
  status: string;
  expiresAt: string;
  pollIntervalSeconds?: number;
  botId: string;
  botProfile?: string;
  /** The code that the user sees. */
  userCode: string;
  outboundMode: OutboundMode;
  /** The older form of the outbound mode. */
  autoReplyEnabled?: boolean;
}

export interface AgentAuthorization {
  request: AgentAuthorizationRequest;
  /** From which the user chooses. */
  mailboxes: AgentMailbox[];
}

export interface AuthorizationApproval {
  approved: boolean;
  mailboxId: string;
  outboundMode: OutboundMode;
}
