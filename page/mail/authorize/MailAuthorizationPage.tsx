/*
 * Shows a bot's request and lets the user approve it. The page keeps no state: the view model's
 * phase picks the heading and the parts below it. Choices writes back through vm.choose, and the
 * button calls vm.approve. After an accepted approval the view model moves to "connecting" and
 * polls until the request is connected or has failed. Loading and failure are separate from the
 * phase, so a failed approval leaves the choices on screen with the notice beneath them.
 */
import { CircleCheck, ShieldCheck } from 'lucide-react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { Notice } from '@/framework/controls/Notice';
import { RadioGroup } from '@/framework/controls/RadioGroup';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getErrorMessage } from '../gateway/failures';
import type { AgentAuthorizationRequest, AgentMailbox, OutboundMode } from '../gateway/records';
import { AuthorizationVM } from './AuthorizationVM';
import './MailAuthorizationPage.css';

/**
 * A failed request keeps the approval heading, and the notice tells what went wrong.
 */
const HEADINGS = {
  approval: ['mail.authorization.title', 'mail.authorization.description'],
  connecting: ['mail.authorization.connectingTitle', 'mail.authorization.connectingDescription'],
  connected: ['mail.authorization.connectedTitle', 'mail.authorization.connectedDescription'],
  failed: ['mail.authorization.title', 'mail.authorization.description'],
} as const;

/**
 * Without onSessionExpired the view model can't lead through a sign-in, so an ended session shows
 * up as an ordinary failure.
 */
interface MailAuthorizationPageProps {
  /** The query of the link. The address loses its code, so a reloaded page gets it from elsewhere. */
  initialSearch: string;
  /** Ends the session and leads through a new sign-in. */
  onSessionExpired?(): void;
}

/** Where a bot's link leads: its owner gives it one of their agent mailboxes. */
export function MailAuthorizationPage({ initialSearch, onSessionExpired }: MailAuthorizationPageProps) {
  const { t } = useI18n();
  // Construction only parses the query and keeps the callback. Loading and cleaning the address
  // wait for didMount. An existing view model does not follow later changes of these two props.
  const vm = useViewModel(() => new AuthorizationVM(initialSearch, onSessionExpired));
  // The request is undefined until the first answer, so the choices wait for it. The approve
  // button is there from the start, but canApprove keeps it disabled until loading is over, a
  // mailbox is selected and a differing space is confirmed.
  const { phase, loading, failure, request } = vm;
  const [title, description] = HEADINGS[phase];
  // Taken from the gateway's request, not from vm.outboundMode. That one is the local choice and
  // starts as "automatic_send", so on a link opened again after a manual approval it would
  // announce the wrong mode.
  const isAutomatic = request?.outboundMode === 'automatic_send';
  // The phase stays "approval" while the approval is being sent, so the button remains in place
  // with its loading state, and canApprove is false until the answer comes.
  return (
    <main className="vz-mail-authorize">
      <section className="vz-mail-authorize__card">
        <div className="vz-mail-authorize__head" aria-live="polite">
          {phase === 'connected' ? <CircleCheck size={32} /> : <ShieldCheck size={32} />}
          <h1>{t(title)}</h1>
          <p>{t(description)}</p>
        </div>
        {loading && <Skeleton label={t('mail.authorization.loading')} rows={4} face={0} />}
        {phase === 'approval' && request && <Choices vm={vm} request={request} />}
        {(phase === 'connecting' || phase === 'connected') && vm.connectedAddress && (
          <b className="vz-mail-authorize__outcome">{vm.connectedAddress}</b>
        )}
        {phase === 'connecting' && (
          <p className="vz-mail-authorize__outcome">
            <Spinner size="sm" /> {t('mail.authorization.connecting')}
          </p>
        )}
        {phase === 'connected' && isAutomatic && (
          <p className="vz-mail-authorize__outcome">{t('mail.authorization.automaticSendEnabled')}</p>
        )}
        {failure && (
          <Notice tone="error">
            {getErrorMessage(failure.error, t(failure.fallback, { values: { address: vm.linkAddress } }))}
          </Notice>
        )}
        {phase === 'approval' && (
          <VZButton
            block
            size="lg"
            variant="primary"
            loading={vm.approving}
            disabled={!vm.canApprove}
            onClick={() => void vm.approve()}
          >
            {t(vm.approving ? 'mail.authorization.approving' : 'mail.authorization.approve')}
          </VZButton>
        )}
      </section>
    </main>
  );
}

/**
 * The form of the approval phase. Every change goes through vm.choose, which assigns the value and
 * notifies the page. A change made while an approval is under way does not affect it, since
 * approve has already copied the mailbox and the mode.
 */
function Choices({ vm, request }: { vm: AuthorizationVM; request: AgentAuthorizationRequest }) {
  const { t } = useI18n();
  // The view model has already narrowed the mailboxes to the one that the link names, ignoring
  // case, and has selected the first. If the link names one that the user lacks, the list is
  // empty, nothing is selected and approval stays disabled. The two spaces show as ids until their
  // names have loaded.
  const { mailboxes, outboundMode, targetSpace, currentSpace } = vm;
  return (
    <>
      <div className="vz-mail-authorize__request">
        <b>{vm.botName}</b>
        <span>{request.botId}</span>
        <span>{t('mail.authorization.targetSpace', { values: { spaceName: targetSpace } })}</span>
        <span>
          {t('mail.authorization.codeLabel')} <code>{request.userCode}</code>
        </span>
        <small>{t('mail.authorization.codePrefilled')}</small>
      </div>
      {vm.isForOtherSpace && (
        <Checkbox checked={vm.hasConfirmedSpace} onChange={(hasConfirmedSpace) => vm.choose({ hasConfirmedSpace })}>
          {t('mail.authorization.spaceMismatchConfirmation', {
            values: { targetSpaceName: targetSpace, currentSpaceName: currentSpace },
          })}
        </Checkbox>
      )}
      <div className="vz-mail-authorize__choice">
        <h2>{t('mail.authorization.chooseMailbox')}</h2>
        {mailboxes.length === 0 ? (
          <p>{t('mail.authorization.noMailboxes')}</p>
        ) : (
          <RadioGroup
            ariaLabel={t('mail.authorization.chooseMailbox')}
            options={mailboxes.map((mailbox) => ({
              value: mailbox.id,
              label: mailbox.address,
              note: connectionOf(mailbox, t),
            }))}
            value={vm.selectedId}
            onChange={(selectedId) => vm.choose({ selectedId })}
          />
        )}
      </div>
      <div className="vz-mail-authorize__choice">
        <h2>{t('mail.authorization.permissionLegend')}</h2>
        <p>
          {t(
            outboundMode === 'automatic_send'
              ? 'mail.authorization.selectedAutomatic'
              : 'mail.authorization.selectedManual',
          )}
        </p>
        <RadioGroup<OutboundMode>
          ariaLabel={t('mail.authorization.permissionLegend')}
          options={[
            {
              value: 'manual_confirmation',
              label: t('mail.authorization.manualReviewTitle'),
              note: t('mail.authorization.manualReviewDescription'),
            },
            {
              value: 'automatic_send',
              label: t('mail.authorization.automaticSendTitle'),
              note: t('mail.authorization.automaticSendDescription'),
            },
          ]}
          value={outboundMode}
          onChange={(mode) => vm.choose({ outboundMode: mode })}
        />
      </div>
    </>
  );
}

/**
 * The note under a mailbox. It receives t as an argument because it is a plain function called
 * inside a map, where a hook must not run.
 */
function connectionOf({ connectState, agentName, botId }: AgentMailbox, t: ReturnType<typeof useI18n>['t']): string {
  // A connected mailbox can still be chosen, so its note names the agent that holds it. The ||
  // also passes over empty strings: without a name the bot's id is shown, and without either the
  // word "Agent". Every other state counts as unconnected.
  return connectState === 'connected'
    ? t('mail.authorization.rebindHint', { values: { agent: agentName || botId || 'Agent' } })
    : t('mail.agentMailboxes.unconnected');
}
