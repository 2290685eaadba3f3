/*
 * Lays out the page for agent mailboxes: the list, the form for a new address and the dialog that
 * connects a bot. The page obtains one view model and passes it to these parts, so they work on
 * the same mailboxes, limit and failures. The form and the count wait until the limit is known,
 * and the dialog is there while the view model names a mailbox to connect. Which row is current
 * comes from the shared mailbox context, not from the view model.
 */
import { AtSign, Plus, RefreshCw } from 'lucide-react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Field } from '@/framework/controls/Field';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { BackToSidebar } from '../BackToSidebar';
import { getErrorMessage } from '../gateway/failures';
import { useAgentMailboxContext } from '../mailboxContext';
import { ReloadingArea } from '../ReloadingArea';
import { ConnectDialog } from './ConnectDialog';
import { agentMailboxLocalpartMaxLength, localpartProblem } from './localpart';
import { MailboxesVM } from './MailboxesVM';
import { MailboxRow } from './MailboxRow';
import { MailPageFrame, MailPageSection } from './MailPageFrame';
import './MailAddressManagementFeature.css';

/**
 * `openInbox` travels through the list to each row, which passes it on as the step after a switch.
 * It therefore runs only once the right pane has agreed to leave, and not for the mailbox that is
 * already current.
 */
interface MailAddressManagementFeatureProps {
  /** Takes this page's place once the user has switched to another mailbox. */
  openInbox(): void;
}

/** The page on which the agent mailboxes of a space are made, connected to bots and taken away. */
export function MailAddressManagementFeature({ openInbox }: MailAddressManagementFeatureProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new MailboxesVM());
  // The limit stands for the whole answer here: while it is undefined, no count is shown, so an
  // empty list isn't presented as zero mailboxes. The comparison is with undefined because a limit
  // of 0 would be a known one.
  const isKnown = vm.maxMailboxes !== undefined;
  // The form repeats the comparison with undefined in place, which narrows the limit to the number
  // that its prop requires.
  return (
    <MailPageFrame
      leading={
        <>
          <BackToSidebar />
          <AtSign size={20} />
        </>
      }
      title={t('mail.addresses.title')}
      description={t('mail.addresses.description')}
      actions={<IconButton icon={<RefreshCw />} label={t('mail.actions.refresh')} onClick={vm.refresh} />}
    >
      <MailPageSection
        title={t('mail.addresses.listTitle')}
        note={isKnown ? t('mail.addresses.count', { values: { count: vm.mailboxes.length } }) : undefined}
      >
        <ReloadingArea
          loading={vm.loading}
          label={t('mail.addresses.loading')}
          rows={2}
          className={isKnown ? undefined : 'vz-mailboxes--unknown'}
        >
          <Mailboxes vm={vm} openInbox={openInbox} />
        </ReloadingArea>
      </MailPageSection>
      {vm.maxMailboxes !== undefined && <CreateForm vm={vm} maxMailboxes={vm.maxMailboxes} />}
      {vm.connecting && <ConnectDialog vm={vm} mailbox={vm.connecting} />}
    </MailPageFrame>
  );
}

function Mailboxes({ vm, openInbox }: MailAddressManagementFeatureProps & { vm: MailboxesVM }) {
  const { t } = useI18n();
  // Null while the context is awaited, has failed or has no mailbox. The optional access below
  // then yields undefined, which equals no mailbox id, so no row is marked as current.
  const context = useAgentMailboxContext();
  const { mailboxes, loading, loadFailure, actionFailure } = vm;
  // A failed load takes the place of the whole list, and its retry is the same refresh as in the
  // page's head. The error sits inside an object, so the test holds even if the thrown value
  // itself is falsy.
  if (loadFailure) {
    const reason = getErrorMessage(loadFailure.error, t('mail.error.fallback'));
    const retry = <VZButton onClick={vm.refresh}>{t('mail.actions.retry')}</VZButton>;
    return <EmptyState error title={t('mail.error.title')} description={reason} action={retry} />;
  }
  // A failed action, unlike a failed load, leaves the rows in place and adds its notice below
  // them. The notice is held back while the list is loading.
  return (
    <>
      <ul>
        {mailboxes.map((mailbox) => (
          <MailboxRow
            key={mailbox.id}
            vm={vm}
            mailbox={mailbox}
            isCurrent={mailbox.id === context?.mailbox.id}
            onSwitched={openInbox}
          />
        ))}
      </ul>
      {actionFailure && !loading && (
        <Notice tone="error">{getErrorMessage(actionFailure.error, t('mail.error.fallback'))}</Notice>
      )}
    </>
  );
}

function CreateForm({ vm, maxMailboxes }: { vm: MailboxesVM; maxMailboxes: number }) {
  const { t } = useI18n();
  // Derived anew from the text on each render, so the message follows the typing. A falsy result
  // means that there is nothing to report, and the field then gets no error text.
  const problem = localpartProblem(vm.localpart);
  // With a limit of 5 and 2 mailboxes in the list, the text receives limit 5 and count 2. The
  // form's last line puts it before the general hint.
  const limit = t('mail.addresses.createLimitHint', { values: { limit: maxMailboxes, count: vm.mailboxes.length } });
  // Enter in the field and the button both end in `vm.create`. The input is locked when the view
  // model reports the space as full, whereas the button follows `canCreate`. An ellipsis stands in
  // for the domain while that is undefined or empty.
  return (
    <MailPageSection title={t('mail.addresses.createTitle')}>
      <p className="vz-mail-page__description">{t('mail.addresses.createDescription')}</p>
      <div className="vz-mailbox-form">
        <Field label={t('mail.addresses.localpart')} error={problem && t(problem)}>
          <VZInput
            value={vm.localpart}
            maxLength={agentMailboxLocalpartMaxLength}
            disabled={vm.isFull}
            autoComplete="off"
            autoCapitalize="off"
            spellCheck={false}
            placeholder={t('mail.addresses.placeholder')}
            suffix={<span className="vz-mailbox-form__domain">{`@${vm.domain || '…'}`}</span>}
            onChange={vm.setLocalpart}
            onEnterPress={() => void vm.create()}
          />
        </Field>
        <VZButton
          variant="primary"
          icon={<Plus />}
          loading={vm.creating}
          disabled={!vm.canCreate}
          onClick={() => void vm.create()}
        >
          {t('mail.addresses.create')}
        </VZButton>
      </div>
      <p className="vz-mailbox-form__hint">{`${limit} ${t('mail.addresses.createHint')}`}</p>
    </MailPageSection>
  );
}
