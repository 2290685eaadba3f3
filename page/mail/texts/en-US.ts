/*
 * Holds the English wording of the mail pages as one flat table from key to text. The dots in a
 * key are part of its name, not nesting, and components ask for it with `mail.` in front, as in
 * `t('mail.actions.reply')`. Some keys are put together at run time: the delivery panel adds a
 * status to `delivery.status.`, `delivery.summary.` and `delivery.recipient.`, so a search for the
 * full key finds no caller. The Chinese table is imported as a type only; it gives the shape to
 * check against and adds no code to the bundle.
 */
import type { Translation } from '@/framework/text/textTree';
import type zhCN from './zh-CN';

/**
 * `{{total}}` takes a value by name; `{{total|recipient|recipients}}` picks a word form by it.
 * With delivered 2 and total 3, the partial summary reads "Delivered to 2 of 3 recipients". Names
 * in braces must match what callers pass in `values`. The two setup prompts are template literals,
 * so their line breaks count as text and indenting them would indent the copied prompt;
 * `<agent-id>` stays in it as written. Some limits are plain words here (5 characters, 5
 * forwarding addresses, 100 attachments) and need changing by hand. `satisfies` checks the table
 * against the Chinese one without widening its own type.
 */
export default {
  'menu.title': 'Mail',

  'header.title': 'Zidir Ired',
  'header.beta': 'Beta',

  'identity.switchLabel': 'Switch active mailbox',
  'identity.loading': 'Loading mailbox address',
  'identity.unavailable': 'Mailbox address unavailable',

  'actions.compose': 'Compose',
  'actions.refresh': 'Refresh',
  'actions.retry': 'Retry',
  'actions.search': 'Search mail',
  'actions.reply': 'Reply',
  'actions.replyAll': 'Reply all',
  'actions.forward': 'Forward',
  'actions.delete': 'Delete',
  'actions.notJunk': 'Not junk',
  'actions.star': 'Star',
  'actions.unstar': 'Unstar',
  'actions.downloadRaw': 'Download raw message',
  'actions.sendDraft': 'Send draft',
  'actions.editDraft': 'Edit draft',
  'actions.confirmAndSend': 'Approve and send',
  'actions.previous': 'Previous',
  'actions.next': 'Next',
  'actions.send': 'Send',
  'actions.cancel': 'Cancel',
  'actions.back': 'Back',
  'actions.save': 'Save',
  'actions.saveDraft': 'Save draft',
  'actions.discard': "Don't save",
  'actions.continueEditing': 'Keep editing',
  'actions.addCcBcc': 'Add Cc/Bcc',
  'actions.attach': 'Add attachment',
  'actions.backToRecords': 'Back to messages',

  'status.loading': 'Loading mailbox…',
  'status.sending': 'Sending…',
  'status.sent': 'Message submitted and sending',
  'status.savingDraft': 'Saving draft…',
  'status.unread': 'Unread',

  'delivery.status.sending': 'Sending',
  'delivery.status.delivered': 'Delivered',
  'delivery.status.partially_delivered': 'Partially delivered',
  'delivery.status.not_delivered': 'Not delivered',
  'delivery.summary.sending': 'Sending to {{total}} {{total|recipient|recipients}}',
  'delivery.summary.delivered': 'Accepted by the mail servers for all {{total}} {{total|recipient|recipients}}',
  'delivery.summary.partially_delivered': 'Delivered to {{delivered}} of {{total}} {{total|recipient|recipients}}',
  'delivery.summary.not_delivered': 'Not delivered to {{total}} {{total|recipient|recipients}}',
  'delivery.recipient.sending': 'Sending',
  'delivery.recipient.delivered': 'Accepted by the recipient mail server',
  'delivery.recipient.not_delivered': 'Not delivered',
  'delivery.reason.recipient_server_rejected': 'The recipient mail server rejected the message',
  'delivery.reason.delivery_timed_out': 'Delivery could not be completed after multiple attempts',
  'delivery.reason.recipient_suppressed': 'Mail delivery to this address has been stopped',
  'delivery.reason.delivery_failed': 'Delivery could not be completed',
  'delivery.acceptedNote':
    'Delivered means the recipient mail server accepted the message; it does not mean the recipient read it.',
  'delivery.technicalDetails': 'View technical details',
  'delivery.error': 'Delivery status could not be updated. Try again later.',

  'empty.title': 'No messages here',
  'empty.description': 'This mailbox is empty. Refresh it or compose a new message.',
  'empty.readerTitle': 'Select a message',
  'empty.readerDescription': 'The message body and its thread will appear here.',

  'error.title': 'Mailbox unavailable',
  'error.draftChanged': 'This draft was changed elsewhere. Look at it again, then send it.',
  'error.fallback': 'Could not reach the mail service. Retry or check the service configuration.',

  'list.count': '{{count}} {{count|message|messages}}',
  'list.page': 'Page {{page}}',

  'reader.to': 'To',
  'reader.cc': 'Cc',
  'reader.bot': 'Bot',
  'reader.draft': 'Draft · Not sent',
  'reader.sentBy': 'Sent by {{sender}} on behalf of the original sender',
  'reader.threadCount': 'Mail thread · {{count}} {{count|message|messages}}',
  'reader.rawHint': 'Download the raw message for complete headers and MIME content.',

  'attachment.list': 'Attachments',
  'attachment.download': 'Download attachment',
  'attachment.downloadError': 'Could not download the attachment. Try again.',
  'attachment.loading': 'Attachments are still loading. Please wait.',
  'attachment.missed': 'not loaded',
  'attachment.lost': 'Some attachments could not be loaded. Attach them again or delete them.',
  'attachment.truncated': 'Only the first 100 attachments are shown.',
  'attachment.incompleteDraft':
    'The complete attachment list is unavailable, so this draft cannot be edited here. Send it unchanged from the message view or discard these edits.',

  'compose.draftChanged':
    'This draft was changed in another window meanwhile. Save or send it again to replace that change.',
  'compose.mayBeSent': 'This email may have been sent already. Look in Sent first.',
  'compose.title': 'New message',
  'compose.replyTitle': 'Reply',
  'compose.replyAllTitle': 'Reply all',
  'compose.forwardTitle': 'Forward',
  'compose.editDraftTitle': 'Edit draft',
  'compose.from': 'From',
  'compose.to': 'To',
  'compose.cc': 'Cc',
  'compose.bcc': 'Bcc',
  'compose.subject': 'Subject',
  'compose.body': 'Message',
  'compose.toPlaceholder': 'Separate addresses with commas',
  'compose.subjectPlaceholder': 'Subject',
  'compose.bodyPlaceholder': 'Write your message…',
  'compose.validationRecipient': 'Add at least one recipient',
  'compose.validationBody': 'Write a message',

  'confirm.deleteTitle': 'Delete this message?',
  'confirm.deleteContent': 'It will be removed from the mailbox and cannot currently be undone.',
  'confirm.notJunkTitle': 'Move out of Junk?',
  'confirm.notJunkContent': 'This message will return to Inbox and {{sender}} will be trusted for this mailbox.',
  'confirm.saveDraftTitle': 'Save this draft?',
  'confirm.saveDraftContent': 'This message has not been sent. Save it to Drafts so you can review or send it later.',
  'confirm.discardChangesTitle': 'Discard these changes?',
  'confirm.discardChangesContent': 'This content has not been sent and cannot be recovered after discarding it.',
  'confirm.attachmentUnavailableTitle': 'Attachments are not ready',
  'confirm.attachmentLoadingContent':
    'Attachments are still loading and cannot be saved yet. Continue editing or explicitly discard your changes.',
  'confirm.attachmentFailedContent':
    'Some attachments could not be loaded and cannot be saved safely. Continue editing and try again, or explicitly discard your changes.',

  'policy.reviewRequired': 'This email has not been sent and needs your approval',
  'policy.sourceAutoReply':
    'An outbound rule matched an Agent reply in automatic-send mode, so it was saved as a draft.',
  'policy.sourceOwnerRequest': 'An outbound rule matched the Agent send you requested, so it was saved as a draft.',
  'policy.ownerOverrideNote': 'After approval, business rules will not run again; system safeguards still apply.',

  'mailbox.inbox': 'Inbox',
  'mailbox.starred': 'Starred',
  'mailbox.sent': 'Sent',
  'mailbox.drafts': 'Drafts',
  'mailbox.trash': 'Trash',
  'mailbox.junk': 'Junk',
  'mailbox.archive': 'Archive',

  'navigation.mailboxes': 'Mailboxes',

  'addresses.manage': 'Manage Agent mailboxes',
  'addresses.title': 'Agent mailbox management',
  'addresses.description': 'Create an independent work mailbox for each Agent, with isolated mail and access.',
  'addresses.listTitle': 'Agent mailboxes',
  'addresses.count': '{{count}} {{count|mailbox|mailboxes}}',
  'addresses.loading': 'Loading Agent mailboxes…',
  'addresses.copy': 'Copy mailbox address',
  'addresses.createTitle': 'Create Agent mailbox',
  'addresses.createDescription': 'Each address has its own Inbox, sent records, and Agent access.',
  'addresses.localpart': 'Mailbox name',
  'addresses.placeholder': 'For example, alerts',
  'addresses.create': 'Create mailbox',
  'addresses.localpartTooShort': 'Mailbox name must be at least 5 characters.',
  'addresses.localpartInvalid': 'This mailbox name is unavailable. Check the format or choose another name.',
  'addresses.createHint':
    'Use at least 5 lowercase letters, numbers, dots, hyphens, or underscores. Reserved system names such as admin and postmaster are unavailable. After creation, connect any Bot you own.',
  'addresses.createLimitHint': 'Each organization allows up to {{limit}} Agent mailboxes; {{count}} created.',

  'agentMailboxes.unconnected': 'Agent not connected',
  'agentMailboxes.connected': 'Connected',
  'agentMailboxes.connect': 'Connect Agent',
  'agentMailboxes.current': 'Active mailbox',
  'agentMailboxes.switchTo': 'Switch to this mailbox',
  'agentMailboxes.connectTitle': 'Connect an Agent',
  'agentMailboxes.connectedTo': 'Connected to {{agent}}',
  'agentMailboxes.createdAddress': 'Mailbox address: {{address}}',
  'agentMailboxes.setupMethod': 'Choose how to connect the Agent',
  'agentMailboxes.openClawSetup': 'OpenClaw',
  'agentMailboxes.cliSetup': 'zuno-cli',
  'agentMailboxes.setupScenarioLabel': 'Best for:',
  'agentMailboxes.setupBenefitLabel': 'Benefits:',
  'agentMailboxes.setupNoticeLabel': 'Note:',
  'agentMailboxes.openClawSetupScenario':
    'OpenClaw users who want continuous mail discovery and the complete mail toolkit.',
  'agentMailboxes.openClawSetupBenefit': 'Background mail discovery and the complete plugin experience.',
  'agentMailboxes.openClawSetupNotice': 'The plugin must be installed and OpenClaw must remain running.',
  'agentMailboxes.cliSetupScenario': 'Other Agents, terminal workflows, scripts, or occasional use.',
  'agentMailboxes.cliSetupBenefit': 'General-purpose, explicit commands that are easy to debug and automate.',
  'agentMailboxes.cliSetupNotice': 'Command-driven only; it does not provide OpenClaw background mail discovery.',
  'agentMailboxes.copyPromptTitle': 'Copy the prompt and send it to an Agent',
  'agentMailboxes.copyPromptDescription':
    'Send this prompt in the conversation with the Bot you choose and follow the setup guide.',
  'agentMailboxes.setupPrompt': `Please connect mailbox {{address}} to the current Agent and send me the authorization link. After I approve it, complete the connection automatically. If this Agent does not support mailbox connections, tell me directly.

If the plugin is not installed, use /install first, or run the following command to install it from ClawHub:

openclaw plugins install clawhub:openclaw-zuno-mail-plugin

After installation, run:

openclaw zuno-mail setup
openclaw zuno-mail bind --mailbox {{address}} --agent <agent-id> --space-id {{spaceId}}`,
  'agentMailboxes.cliPromptTitle': 'Connect with the official zuno-cli',
  'agentMailboxes.cliPromptDescription':
    'For Agents that can use a terminal and zuno-cli. Copy the prompt so the Agent can install the CLI, verify its identity, and start mailbox authorization.',
  'agentMailboxes.cliSetupPrompt': `Use the official zuno-cli to connect mailbox {{address}} to the current Bot and send me the authorization link. After I approve it, follow the zuno-mail Skill to finish the connection.

1. Install or upgrade zuno-cli:

npm install -g @corvelle-oss/zuno-cli@latest

2. Load the official Mail Skill:

zuno-cli skills zuno-mail

3. Verify the current mailbox authorization state and Bot identity:

zuno-cli mail auth status

4. Start mailbox authorization for the target organization:

zuno-cli --space {{spaceId}} mail auth login --mailbox {{address}}`,
  'agentMailboxes.cliSkillGuide': 'After authorization, the zuno-mail Skill guides status checks and mail operations.',
  'agentMailboxes.copyPrompt': 'Copy prompt',
  'agentMailboxes.promptCopied': 'Prompt copied',
  'agentMailboxes.userChoosesAgent':
    'The Bot that receives this prompt initiates the mailbox connection; the mailbox page does not choose a Bot for you.',
  'agentMailboxes.disconnect': 'Disconnect',
  'agentMailboxes.disconnectTitle': 'Disconnect mailbox?',
  'agentMailboxes.disconnectConfirm':
    'Disconnect {{address}} from its current Bot? The Bot will immediately lose access to this mailbox.',
  'agentMailboxes.delete': 'Delete mailbox',
  'agentMailboxes.deleteTitle': 'Delete this mailbox?',
  'agentMailboxes.deleteConfirm':
    'Delete {{address}}? It will stop receiving mail, revoke Agent access, and release one mailbox slot in this organization. Message history is retained, but the address cannot be recreated.',
  'agentMailboxes.manualReviewMode': 'Manual review',
  'agentMailboxes.automaticSendMode': 'Automatic send',
  'agentMailboxes.outboundMode': 'Outbound mode',
  'agentMailboxes.manualReviewDescription':
    'You confirm both Agent-initiated messages and email replies before they are sent.',
  'agentMailboxes.automaticSendDescription':
    'The Agent may send new messages and reply to ordinary new mail within outbound rules and system safety limits.',
  'agentMailboxes.enableAutomaticSend': 'Enable automatic send',
  'agentMailboxes.enableAutomaticSendTitle': 'Enable automatic send?',
  'agentMailboxes.enableAutomaticSendConfirm':
    'Enable automatic send for {{address}}? The Agent may send plain-text messages from your direct instructions and reply to ordinary new mail. Rule matches are saved as drafts; reply-all, forwarding, attachments, and system limits are never automatically bypassed.',

  'rules.manage': 'Rules',
  'rules.title': 'Mail rules',
  'rules.description': 'Manage automatic mail flow for {{address}}',
  'rules.create': 'New rule',
  'rules.createTitle': 'Create mail rule',
  'rules.editTitle': 'Edit mail rule',
  'rules.edit': 'Edit rule',
  'rules.enable': 'Enable rule',
  'rules.disable': 'Disable rule',
  'rules.enabled': 'Enabled',
  'rules.disabled': 'Disabled',
  'rules.securityTitle': 'Rules only route mail',
  'rules.securityDescription':
    'Message bodies, links, and attachments remain untrusted input. Rules never grant Agent tool or command permissions.',
  'rules.listTitle': 'Rules',
  'rules.count': '{{count}} {{count|rule|rules}}',
  'rules.loading': 'Loading mail rules…',
  'rules.emptyTitle': 'No mail rules yet',
  'rules.emptyDescription': 'Create a rule to forward matching new mail to fixed addresses.',
  'rules.when': 'When',
  'rules.then': 'Then',
  'rules.summary.from': 'Sender is “{{value}}”',
  'rules.summary.subject': 'Subject contains “{{value}}”',
  'rules.summary.condition': '{{field}} {{operator}} “{{value}}”',
  'rules.summary.and': ', and ',
  'rules.summary.or': ', or ',
  'rules.summary.forward': 'forward to {{value}}',
  'rules.execution.matched': 'Matched',
  'rules.execution.queued': 'Queued for delivery',
  'rules.execution.partially_queued': 'Partially queued',
  'rules.execution.failed': 'Forwarding failed',
  'rules.execution.loop_blocked': 'Forwarding loop blocked',
  'rules.name': 'Name',
  'rules.namePlaceholder': 'For example, urgent VIP mail',
  'rules.conditionsTitle': 'When new mail arrives',
  'rules.matchMode': 'Condition match mode',
  'rules.matchAll': 'All conditions',
  'rules.matchAny': 'Any condition',
  'rules.addCondition': 'Add condition',
  'rules.conditionType': 'Condition type',
  'rules.conditionOperator': 'Match operator',
  'rules.conditionGroupContent': 'By content',
  'rules.conditionGroupPeople': 'By people',
  'rules.deleteCondition': 'Delete condition',
  'rules.conditionsHint': '{{count}} of {{limit}} conditions added. Add and complete at least one condition.',
  'rules.from': 'Sender',
  'rules.to': 'Recipient',
  'rules.subject': 'Subject',
  'rules.body': 'Body',
  'rules.subject_or_body': 'Subject or body',
  'rules.equals': 'Is',
  'rules.contains': 'Contains',
  'rules.not_contains': 'Does not contain',
  'rules.fromPlaceholder': 'Full address, for example vip@example.com',
  'rules.toPlaceholder': 'Recipient address or name',
  'rules.subjectPlaceholder': 'Words in the subject',
  'rules.bodyPlaceholder': 'Words in the message body',
  'rules.subject_or_bodyPlaceholder': 'Words in the subject or body',
  'rules.actionsTitle': 'Perform this action',
  'rules.forwardTo': 'Forward to fixed addresses',
  'rules.addAction': 'Add action',
  'rules.deleteAction': 'Delete action',
  'rules.targetPlaceholder': 'Full address, for example team@example.com',
  'rules.targetsPlaceholder': 'Separate addresses with commas',
  'rules.targetsHint':
    '{{count}} of 5 forwarding addresses. Targets come only from this rule, never from message content.',
  'rules.enableAfterSave': 'Apply this rule after saving (existing mail is not included)',
  'rules.deleteTitle': 'Delete this mail rule?',
  'rules.deleteConfirm': 'Delete rule “{{name}}”? Existing execution history will be retained.',

  'records.received': 'Received',
  'records.delivery': 'Delivery',

  unknownSender: 'Unknown sender',
  unknownRecipient: 'Unknown recipient',
  noSubject: 'No subject',

  'authorization.title': 'Authorize Agent mailbox access',
  'authorization.description':
    'Choose one Agent mailbox for this Bot. A mailbox can be connected to only one Bot at a time.',
  'authorization.chooseMailbox': 'Choose a mailbox',
  'authorization.rebindHint':
    'Currently connected to {{agent}}; continuing will immediately revoke the previous connection',
  'authorization.noMailboxes': 'There are no Agent mailboxes to authorize. Create one first.',
  'authorization.targetNotFound':
    'Mailbox {{address}} does not belong to this account. Return to mailbox management and start again.',
  'authorization.loading': 'Loading authorization request…',
  'authorization.approving': 'Authorizing…',
  'authorization.approve': 'Authorize',
  'authorization.invalidCode': 'The authorization code is invalid. Ask the Bot to start again.',
  'authorization.missingSpace':
    'The authorization link is missing its organization context. Return to mailbox management and start again.',
  'authorization.loadFailed': 'Could not load this authorization request. The link may have expired.',
  'authorization.approveFailed': 'Authorization failed. Try again later.',
  'authorization.codeLabel': 'Authorization code',
  'authorization.codePrefilled':
    'This link has already filled in the authorization code; you do not need to enter it again.',
  'authorization.permissionLegend': 'Choose how outgoing mail is confirmed',
  'authorization.manualReviewTitle': 'Require confirmation before every send',
  'authorization.manualReviewDescription':
    'The Agent may read and organize mail, but sending, replying, reply-all, forwarding, attachments, and other write actions require your confirmation.',
  'authorization.automaticSendTitle': 'Allow the Agent to send automatically',
  'authorization.automaticSendDescription':
    'The Agent may send plain-text messages from your direct instructions and reply to ordinary new mail. Rule matches are saved as drafts; reply-all, forwarding, attachments, and system limits are never automatically bypassed.',
  'authorization.automaticSendEnabled':
    'Automatic send is enabled; outbound rules and system safety limits remain active.',
  'authorization.connectingTitle': 'Authorization confirmed',
  'authorization.connectingDescription': 'Finishing the mailbox connection for this Agent. Please wait.',
  'authorization.connecting': 'Exchanging credentials and activating the mailbox…',
  'authorization.connectedTitle': 'Mailbox connected',
  'authorization.connectedDescription': 'This Agent can now use the mailbox. You may close this page.',
  'authorization.connectionFailed': 'The mailbox connection did not finish. Ask the Bot to start again.',
  'authorization.expired': 'This authorization request has expired. Ask the Bot to start again.',
  'authorization.approvalMismatch':
    'The server returned a different mailbox permission than the one you approved. Nothing was connected.',
  'authorization.targetSpace': 'Target organization: {{spaceName}}',
  'authorization.spaceMismatchConfirmation':
    'This link targets organization {{targetSpaceName}}, but you are currently in organization {{currentSpaceName}}. I understand and want to authorize the target organization.',
  'authorization.selectedAutomatic': 'Automatic sending is selected.',
  'authorization.selectedManual': 'Confirmation before every send is selected.',
} satisfies Translation<typeof zhCN>;
