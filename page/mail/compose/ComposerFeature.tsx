/*
 * Draws the mail form and passes what the user does on to one ComposerVM. The three parts below
 * the header share that instance: they read texts, files and progress from it and call its
 * methods, and keep nothing but element refs themselves. The mode decides which fields and buttons
 * appear. What can be used at a given moment follows from the view model's activity, obstacle and
 * isLocked, which the parts combine differently.
 */
import { Paperclip, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { afterDialogs } from '@/framework/controls/afterDialogs';
import { classNames } from '@/framework/controls/classNames';
import { Field } from '@/framework/controls/Field';
import { FileChooser } from '@/framework/controls/FileChooser';
import { IconButton } from '@/framework/controls/IconButton';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { ComposerMode, ComposerProps } from '../composing';
import { formatFileSize } from '../format';
import { getErrorMessage } from '../gateway/failures';
import { ComposerVM } from './ComposerVM';
import { hasRecipients, isWholeMail } from './composerRules';
import './ComposerFeature.css';

/**
 * The satisfies clause makes a mode without a title a type error, while as const keeps the keys
 * literal for t.
 */
const TITLES = {
  new: 'mail.compose.title',
  reply: 'mail.compose.replyTitle',
  'reply-all': 'mail.compose.replyAllTitle',
  forward: 'mail.compose.forwardTitle',
  'edit-draft': 'mail.compose.editDraftTitle',
} as const satisfies Record<ComposerMode, string>;

/** The form for a mail, over the page that it was opened from. Its owner gives it a key for each opening. */
export function ComposerFeature(props: ComposerProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ComposerVM(props));
  const title = t(TITLES[props.mode]);
  // The open attribute shows the dialog without making it modal, so the browser itself neither
  // blocks the page behind it nor holds the focus inside.
  return (
    <dialog open className="vz-mail-composer" data-writing-place aria-label={title}>
      <header className="vz-mail-composer__toolbar" data-desktop-chrome="header">
        <h2>{title}</h2>
        <IconButton icon={<X />} label={t('mail.actions.cancel')} onClick={vm.cancel} />
      </header>
      <Fields {...props} vm={vm} />
      <Attachments vm={vm} />
      <Footer {...props} vm={vm} />
    </dialog>
  );
}

type PartProps = ComposerProps & { vm: ComposerVM };

/**
 * A mode with recipients that is no whole mail gets a To field, but no button for copies and a
 * fixed subject. A lock disables the inputs, whereas a running activity makes them read-only,
 * which leaves the focus and the selection where they are.
 */
function Fields({ vm, mode, mailboxAddress }: PartProps) {
  const { t } = useI18n();
  // What is typed while the mail goes out would be in neither.
  const state = { disabled: vm.isLocked, readOnly: Boolean(vm.activity) };
  const { texts } = vm;
  // Stays null in a mode without a To field, and the focus then goes to the body.
  const recipients = useRef<HTMLInputElement>(null);
  const body = useRef<HTMLTextAreaElement>(null);
  // The empty dependency list limits this to the opening; a later run would pull the focus away
  // from the field being typed in.
  useEffect(() => {
    // The question that let this composer open may still cover the page.
    afterDialogs(() => (recipients.current ?? body.current)?.focus());
  }, []);
  // The button for copies disappears with the click on it, so the Cc field that replaces it takes
  // the focus by autoFocus.
  return (
    <div className="vz-mail-composer__fields">
      <FixedField label={t('mail.compose.from')}>{mailboxAddress}</FixedField>
      {hasRecipients(mode) && (
        <Field label={t('mail.compose.to')}>
          <VZInput
            ref={recipients}
            value={texts.to}
            {...state}
            placeholder={t('mail.compose.toPlaceholder')}
            suffix={
              isWholeMail(mode) &&
              !vm.showsCopies && (
                <VZButton variant="ghost" size="sm" disabled={vm.isLocked} onClick={vm.showCopies}>
                  {t('mail.actions.addCcBcc')}
                </VZButton>
              )
            }
            onChange={(to) => vm.edit({ to })}
          />
        </Field>
      )}
      {vm.showsCopies && (
        <>
          <Field label={t('mail.compose.cc')}>
            <VZInput autoFocus value={texts.cc} {...state} onChange={(cc) => vm.edit({ cc })} />
          </Field>
          <Field label={t('mail.compose.bcc')}>
            <VZInput value={texts.bcc} {...state} onChange={(bcc) => vm.edit({ bcc })} />
          </Field>
        </>
      )}
      {isWholeMail(mode) ? (
        <Field label={t('mail.compose.subject')}>
          <VZInput
            {...state}
            value={texts.subject}
            placeholder={t('mail.compose.subjectPlaceholder')}
            onChange={(subject) => vm.edit({ subject })}
          />
        </Field>
      ) : (
        <FixedField label={t('mail.compose.subject')}>{texts.subject}</FixedField>
      )}
      <VZTextArea
        ref={body}
        className="vz-mail-composer__body"
        aria-label={t('mail.compose.body')}
        value={texts.body}
        {...state}
        placeholder={t('mail.compose.bodyPlaceholder')}
        onChange={(text) => vm.edit({ body: text })}
      />
    </div>
  );
}

/**
 * Looks like a field but is built of plain spans, as there is no control that a label could belong
 * to.
 */
function FixedField({ label, children }: { label: string; children: string }) {
  return (
    <div className="vz-field">
      <span className="vz-field__label">{label}</span>
      <span>{children}</span>
    </div>
  );
}

function Attachments({ vm }: { vm: ComposerVM }) {
  const { t } = useI18n();
  const chooser = useRef<HTMLInputElement>(null);
  // Deleting a file removes the very button that had the focus. The attach button outlasts the
  // list, which is why it is the one given to useFocusRescue.
  const refuge = useRef<HTMLButtonElement>(null);
  const area = useFocusRescue(refuge);
  // Turns the single button below from choosing files into loading them again, in label, icon and
  // click. Lost files don't do this, because they can't be loaded, and the user has to choose them
  // anew.
  const hasFailed = vm.obstacle === 'failed';

  return (
    <div ref={area} className="vz-mail-composer__files">
      {vm.files.list.map((file) => {
        const { id, filename, size, gap } = file;
        // Either gap means that the content isn't there, so a notice replaces the size.
        const isMissed = gap === 'failed' || gap === 'lost';
        // Keyed by id, since two files may share name and size.
        return (
          <span key={id} className={classNames('vz-mail-composer__file', isMissed && 'vz-mail-composer__file--missed')}>
            <span>{`${filename} · ${isMissed ? t('mail.attachment.missed') : formatFileSize(size)}`}</span>
            <IconButton
              size="sm"
              icon={<X size={16} />}
              label={t('mail.actions.delete')}
              disabled={!vm.canChangeFiles}
              onClick={() => vm.removeFile(file)}
            />
          </span>
        );
      })}
      <VZButton
        ref={refuge}
        size="sm"
        icon={!hasFailed && <Paperclip size={16} />}
        loading={vm.obstacle === 'loading'}
        disabled={!vm.canChangeFiles}
        onClick={() => (hasFailed ? void vm.loadFiles() : chooser.current?.click())}
      >
        {t(hasFailed ? 'mail.actions.retry' : 'mail.actions.attach')}
      </VZButton>
      <FileChooser ref={chooser} multiple onChoose={(...files) => void vm.addFiles(files)} />
    </div>
  );
}

function Footer({ vm, mode, source }: PartProps) {
  const { t } = useI18n();
  const { status, failure, activity, obstacle, isLocked } = vm;
  // A draft whose message carries a policy asks for confirmation in the label of the send button;
  // the click calls the same send.
  const isHeld = mode === 'edit-draft' && source?.policy;
  // While something runs or files load, the text is progress and not an error, so it is announced
  // as a status. With the obstacle 'lost' the same paragraph becomes an alert.
  const isWaiting = activity || obstacle === 'loading';
  // Held back during an activity, as its outcome may still change the answer.
  const isDoubtful = vm.mayBeSent && !activity;
  const isError = !isWaiting && Boolean(failure || status || isDoubtful);

  // A failure hides the status text. Cancel waits for a running activity alone, so files that
  // failed to load don't keep the user here. Saving is also barred by an obstacle or a lock.
  // Sending ignores the lock, because a draft that may have gone out can still have its sending
  // repeated.
  return (
    <footer className="vz-mail-composer__footer">
      <div
        role={isError ? 'alert' : 'status'}
        className={classNames('vz-mail-composer__feedback', isError && 'vz-mail-composer__feedback--error')}
      >
        <p>{failure ? getErrorMessage(failure.error, t(failure.fallback)) : status && t(status)}</p>
        {isDoubtful && <p>{t('mail.compose.mayBeSent')}</p>}
      </div>
      <VZButton disabled={Boolean(activity)} onClick={vm.cancel}>
        {t('mail.actions.cancel')}
      </VZButton>
      {mode === 'edit-draft' && (
        <VZButton
          loading={activity === 'saving'}
          disabled={Boolean(activity || obstacle || isLocked)}
          onClick={() => void vm.saveAndClose()}
        >
          {t('mail.actions.save')}
        </VZButton>
      )}
      <VZButton
        variant="primary"
        loading={activity === 'sending'}
        disabled={Boolean(activity || obstacle)}
        onClick={() => void vm.send()}
      >
        {t(isHeld ? 'mail.actions.confirmAndSend' : 'mail.actions.send')}
      </VZButton>
    </footer>
  );
}
