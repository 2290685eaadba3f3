/*
 * Puts the reading pane together from one view model: toolbar, notices, delivery state, the mail
 * itself and its thread. The list's summary stands in until `MessageVM` has the whole mail, and an
 * empty pane with a retry takes over when there is nothing to show. Actions on the mail go to the
 * view model, some by way of a confirmation, while composing and leaving the mail go out through
 * callbacks, so the owner decides what comes next. The star can change in the list or here, and
 * the list's value is passed on to the view model.
 */
import { Download, FilePen, Forward, Inbox, Reply, ReplyAll, Send, Star, Trash2 } from 'lucide-react';
import { type ClipboardEvent, useEffect } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton, type VZButtonProps } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { ComposerMode } from '../composing';
import { isDraftMessage } from '../drafts';
import { FLAGGED, hasKeyword } from '../format';
import { getErrorMessage } from '../gateway/failures';
import type { MailMessage, PolicyReview } from '../gateway/records';
import { BackToRecords, EmptyReader } from './BackToRecords';
import { confirmDeletion, confirmNotJunk } from './confirmations';
import { DeliveryPanel } from './DeliveryPanel';
import { MessageCard } from './MessageCard';
import { MessageVM } from './MessageVM';
import { ThreadList } from './ThreadList';
import './MessageDetailFeature.css';

/**
 * What the owner of the pane supplies. The toolbar gets the whole set by spreading, so a new
 * callback for it needs no extra wiring in between.
 */
interface MessageDetailFeatureProps {
  /**
   * Read together with `messageId` when the view model is made, and nowhere after that.
   */
  mailboxContextId: string;
  /**
   * Needed only by the thread list below the mail.
   */
  mailboxAddress: string;
  messageId: string;
  /** Of the folder that the mail was opened from. */
  mailboxRole?: string;
  /** As the list has it. It shows until the whole mail has come. */
  summary?: MailMessage;
  /** As the list has it, where the star can change too. */
  starred?: boolean;
  /**
   * `source` is the record that the pane shows at that moment, which may still be the list's
   * summary.
   */
  onCompose(mode: ComposerMode, source: MailMessage): void;
  /**
   * Handed to the deletion confirmation, not called by the button itself, so a click alone doesn't
   * leave the mail.
   */
  onDeleted(): void;
  /**
   * The counterpart for a mail taken out of Junk. It is used only when `mailboxRole` is `junk`,
   * since the button appears only there.
   */
  onRestoredFromJunk(): void;
  /** Back to the list, where that has no room beside the mail. */
  onBack(): void;
}

/** The reading pane: one mail and its thread. Its owner gives it a key for each mail. */
export function MessageDetailFeature(props: MessageDetailFeatureProps) {
  const { mailboxContextId, mailboxAddress, messageId, mailboxRole, summary, starred } = props;
  const { t } = useI18n();
  // The star is given at creation too, so the view model knows it before the effect below first
  // runs.
  const vm = useViewModel(() => new MessageVM(mailboxContextId, messageId, { starred }));
  // Carries later changes of the star from the list into the view model. `undefined` means that
  // the list has nothing to say and is skipped, so that it doesn't pass for "not starred".
  useEffect(() => {
    if (starred !== undefined) vm.showStar(starred);
  }, [vm, starred]);

  // The loaded mail comes first. The summary fills in only while loading lasts; once loading has
  // ended without a mail it is dropped, and the error takes the whole pane instead of sitting
  // above a body that will never come.
  const message = vm.current ?? (vm.loading ? summary : undefined);
  // The failure keeps the raw error and a text key, and the wording is made here on each render,
  // so it follows a change of language.
  const reason = vm.failure && getErrorMessage(vm.failure.error, t(vm.failure.fallback));
  // Two cases end up here. While a mail without a summary is loading and nothing has failed,
  // `reason` is undefined and the pane holds just the way back. After a failed load it holds the
  // error and the retry. If a mail is at hand, a failure shows as a notice above it instead, and
  // the mail stays readable.
  if (!message) {
    // `reload` is passed as a bare reference, so it must not depend on being called as a method of
    // `vm`.
    const retry = <VZButton onClick={vm.reload}>{t('mail.actions.retry')}</VZButton>;
    return (
      <EmptyReader onBack={props.onBack}>
        {reason && <EmptyState error title={t('mail.error.title')} description={reason} action={retry} />}
      </EmptyReader>
    );
  }
  // `onCopy` sits on the outer section because the event bubbles, so one handler covers the text,
  // the head and the thread. The policy notice and the delivery panel depend on fields of
  // `message`, so they can show from the summary already, before the body is there.
  return (
    <section className="vz-mail-reader" aria-label={message.subject || t('mail.noSubject')} onCopy={copyAsText}>
      <Toolbar {...props} vm={vm} message={message} />
      <div className="vz-mail-reader__page">
        <h2 className="vz-mail-reader__subject">{message.subject || t('mail.noSubject')}</h2>
        {reason && <Notice tone="error">{reason}</Notice>}
        {message.policy && <PolicyNotice policy={message.policy} />}
        {message.delivery && <DeliveryPanel poll={vm.delivery} delivery={message.delivery} />}
        <MessageCard vm={vm} message={message} isDraft={isDraftMessage(message, mailboxRole)} />
        <ThreadList messages={vm.messages} folderRole={mailboxRole} mailboxAddress={mailboxAddress} />
        <p className="vz-mail-reader__hint">{t('mail.reader.rawHint')}</p>
      </div>
    </section>
  );
}

/** Only the style sheet parts a mail's lines, so as HTML they would be one paragraph in an office program. */
function copyAsText(event: ClipboardEvent): void {
  // Blanks that don't break become common ones, as when the browser copies by itself.
  const text = String(getSelection()).replaceAll('\u00a0', ' ');
  // With nothing selected the handler steps aside and the browser's own copying goes on. Otherwise
  // an empty string would replace what is on the clipboard.
  if (!text) return;
  // Only plain text is set. A program that prefers HTML finds none and has to use the lines as
  // they are.
  event.clipboardData.setData('text/plain', text);
  // Needed for the line above to count: unless the event is cancelled, the browser writes its own
  // version of the selection to the clipboard.
  event.preventDefault();
}

/**
 * Extends the pane's props because they are spread into the toolbar as a whole.
 */
interface ToolbarProps extends MessageDetailFeatureProps {
  vm: MessageVM;
  /**
   * Never missing here, unlike in the pane: the toolbar is drawn only after the check for a mail.
   */
  message: MailMessage;
}

/**
 * A draft offers editing and sending, any other mail the replies and forwarding, and one in Junk
 * the way out of it as well. Star, download and deletion are there for both kinds. Sending asks
 * for `vm.current` besides an idle view model, since the summary alone lacks the body.
 */
function Toolbar({ vm, message, mailboxRole, onCompose, onDeleted, onRestoredFromJunk, onBack }: ToolbarProps) {
  const { t } = useI18n();
  // Read from the mail's keywords and not from the `starred` prop, which reaches the view model
  // through the effect in the pane. Icon, label and pressed state all follow this one value, so
  // they can't disagree.
  const starred = hasKeyword(message.keywords, FLAGGED);
  // The same test with the same arguments as for the card, so the buttons and the draft tag agree.
  const isDraft = isDraftMessage(message, mailboxRole);
  // Returns a click handler instead of acting: `compose('reply')` runs during render and yields
  // the function that later calls `onCompose('reply', message)`. Dropping the inner arrow would
  // open the composer while drawing.
  const compose = (mode: ComposerMode) => () => onCompose(mode, message);
  return (
    <div className={classNames('vz-mail-toolbar', isDraft && 'is-draft')} data-desktop-chrome="header">
      <BackToRecords onBack={onBack} />
      {isDraft ? (
        <>
          <Deed
            icon={<FilePen size={16} />}
            label={t('mail.actions.editDraft')}
            hint={message.attachmentsTruncated && t('mail.attachment.incompleteDraft')}
            // An older text, or none, would replace the draft's.
            disabled={vm.loading || message.attachmentsTruncated}
            onClick={compose('edit-draft')}
          />
          <Deed
            icon={<Send size={16} />}
            label={t('mail.actions.sendDraft')}
            // What goes out has to be in view.
            disabled={vm.busy || !vm.current}
            onClick={() => void vm.sendDraft(message)}
          />
        </>
      ) : (
        <>
          {mailboxRole === 'junk' && (
            <Deed
              icon={<Inbox size={16} />}
              label={t('mail.actions.notJunk')}
              disabled={vm.busy}
              onClick={() => confirmNotJunk(vm, message.from, onRestoredFromJunk)}
            />
          )}
          <Deed icon={<Reply size={16} />} label={t('mail.actions.reply')} onClick={compose('reply')} />
          <Deed icon={<ReplyAll size={16} />} label={t('mail.actions.replyAll')} onClick={compose('reply-all')} />
          <Deed icon={<Forward size={16} />} label={t('mail.actions.forward')} onClick={compose('forward')} />
        </>
      )}
      <span className="vz-mail-toolbar__end">
        <IconButton
          icon={<Star fill={starred ? 'currentColor' : 'none'} />}
          label={t(starred ? 'mail.actions.unstar' : 'mail.actions.star')}
          aria-pressed={starred}
          onClick={() => void vm.toggleStar(message)}
        />
        <IconButton
          icon={<Download />}
          label={t('mail.actions.downloadRaw')}
          onClick={() => void vm.downloadRaw(message)}
        />
        <IconButton
          danger
          icon={<Trash2 />}
          label={t('mail.actions.delete')}
          onClick={() => confirmDeletion(vm, onDeleted)}
        />
      </span>
    </div>
  );
}

/**
 * Picks just three of the button's props, so nothing passed to a `Deed` can replace the accessible
 * name that is set from `label`.
 */
interface DeedProps extends Pick<VZButtonProps, 'icon' | 'disabled' | 'onClick'> {
  /**
   * Used three times: as the visible words, as the accessible name, and as the tooltip when there
   * is no hint.
   */
  label: string;
  /** Why it is disabled. */
  hint?: string | false;
}

/** Its words go where they have no room. */
function Deed({ label, hint, ...button }: DeedProps) {
  // The accessible name is set apart from the words, so the button keeps it when the style sheet
  // hides them. `||` lets a hint of `false`, as the edit button gives for a complete draft, fall
  // back to the label.
  return (
    <Tooltip content={hint || label}>
      <VZButton aria-label={label} {...button}>
        {label}
      </VZButton>
    </Tooltip>
  );
}

/**
 * Tells why a mail is held for approval. The title and description of each reason are shown as
 * they come with the mail, without translation, and only the frame around them uses the text
 * table. The codes serve as keys and have to differ within one mail.
 */
function PolicyNotice({ policy: { source, reasons } }: { policy: PolicyReview }) {
  const { t } = useI18n();
  // Only `inbound_auto_reply` gets the text about automatic replies. Any other source, including
  // one added later, reads as a send that the owner requested.
  const isReply = source === 'inbound_auto_reply';
  return (
    <Notice tone="warning">
      <b>{t('mail.policy.reviewRequired')}</b>
      <p>{t(isReply ? 'mail.policy.sourceAutoReply' : 'mail.policy.sourceOwnerRequest')}</p>
      <ul>
        {reasons.map(({ code, title, description }) => (
          <li key={code}>
            <b>{title}</b> {description}
          </li>
        ))}
      </ul>
      <p>{t('mail.policy.ownerOverrideNote')}</p>
    </Notice>
  );
}
