/*
 * Draws one agent mailbox as a row with its connection state and the actions that this state
 * permits. The row keeps no state of its own: it reads the mailbox record and asks the view model
 * which action is running. Disconnecting, deleting and turning on automatic sending pass through a
 * confirmation first, while the return to manual approval goes straight to the view model.
 * Switching goes through the shared mailbox context instead, and the rules open as a page pushed
 * onto the right route.
 */
import { AtSign, Check, Copy, Link, ListFilter, Trash2, Unlink } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { Select } from '@/framework/controls/Select';
import { Spinner } from '@/framework/controls/Spinner';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { AgentMailbox, OutboundMode } from '../gateway/records';
import { requestAgentMailboxSwitch } from '../mailboxContext';
import { MailRuleManagementFeature } from '../rules/MailRuleManagementFeature';
import { confirmAutomaticSend, confirmDeletion, confirmDisconnect } from './confirmations';
import type { MailboxesVM } from './MailboxesVM';

interface MailboxRowProps {
  /**
   * Shared by all rows of the list, which is why its busy and copied states are asked for by
   * mailbox.
   */
  vm: MailboxesVM;
  mailbox: AgentMailbox;
  /** The user works in it. */
  isCurrent: boolean;
  /**
   * Handed to the switch request as its last step. It waits until a mail being written has given
   * way, and isn't called if the target turns out to be the current mailbox already.
   */
  onSwitched(): void;
}

export function MailboxRow({ vm, mailbox, isCurrent, onSwitched }: MailboxRowProps) {
  const { t } = useI18n();
  const { address, agentName, connectState, deletable } = mailbox;
  // Only "connected" counts. A suspended mailbox is treated like an unconnected one: it gets the
  // connect button and the neutral tag, and neither the outbound mode nor the disconnect button.
  const isConnected = connectState === 'connected';
  // The line under the address goes by `agentName`, whereas the tag and the buttons go by the
  // connection state. Deletion is offered only if the gateway said `true`, so a record without the
  // optional flag shows no delete button. `isBusy` takes both the action and the mailbox, which
  // lets a spinner appear on the one button concerned. The space id for a switch is read at the
  // click, not when the row is drawn.
  return (
    <li className="vz-mailbox">
      <AtSign size={16} />
      <div className="vz-mailbox__text">
        <b>{address}</b>
        <span>
          {agentName
            ? t('mail.agentMailboxes.connectedTo', { values: { agent: agentName } })
            : t('mail.agentMailboxes.unconnected')}
        </span>
      </div>
      <Tag tone={isConnected ? 'success' : undefined}>
        {t(isConnected ? 'mail.agentMailboxes.connected' : 'mail.agentMailboxes.unconnected')}
      </Tag>
      <div className="vz-mailbox__deeds">
        {isConnected ? (
          <OutboundModeSelect vm={vm} mailbox={mailbox} />
        ) : (
          <VZButton size="sm" icon={<Link />} onClick={() => vm.showConnecting(mailbox)}>
            {t('mail.agentMailboxes.connect')}
          </VZButton>
        )}
        <VZButton
          size="sm"
          icon={<ListFilter />}
          onClick={() => ZERuv.routeRight.push(<MailRuleManagementFeature mailbox={mailbox} />)}
        >
          {t('mail.rules.manage')}
        </VZButton>
        {isCurrent ? (
          <span className="vz-mailbox__current">{t('mail.agentMailboxes.current')}</span>
        ) : (
          <VZButton
            size="sm"
            onClick={() => requestAgentMailboxSwitch({ spaceId: ZERuv.shared.currentSpaceId, mailbox }, onSwitched)}
          >
            {t('mail.agentMailboxes.switchTo')}
          </VZButton>
        )}
        <span className="vz-mailbox__end">
          <IconButton
            size="sm"
            icon={vm.copiedId === mailbox.id ? <Check /> : <Copy />}
            label={t('mail.addresses.copy')}
            onClick={() => void vm.copyAddress(mailbox)}
          />
          {isConnected && (
            <IconButton
              size="sm"
              icon={<Unlink />}
              label={t('mail.agentMailboxes.disconnect')}
              loading={vm.isBusy('disconnect', mailbox)}
              onClick={() => confirmDisconnect(vm, mailbox)}
            />
          )}
          {deletable === true && (
            <IconButton
              size="sm"
              danger
              icon={<Trash2 />}
              label={t('mail.agentMailboxes.delete')}
              loading={vm.isBusy('delete', mailbox)}
              onClick={() => confirmDeletion(vm, mailbox)}
            />
          )}
        </span>
      </div>
    </li>
  );
}

/** It shows the stored mode until a change has succeeded. */
function OutboundModeSelect({ vm, mailbox }: { vm: MailboxesVM; mailbox: AgentMailbox }) {
  const { t } = useI18n();
  const { outboundMode } = mailbox;
  // The mode change has its own busy key, "automate", apart from "disconnect" and "delete", so it
  // doesn't set those buttons spinning.
  const isBusy = vm.isBusy('automate', mailbox);

  // Only the step to automatic sending asks first, since the agent's mail then goes out without
  // the owner's approval. The step back to manual confirmation restricts the agent and is carried
  // out at once.
  function choose(mode: OutboundMode) {
    if (mode === 'automatic_send') confirmAutomaticSend(vm, mailbox);
    else void vm.setOutboundMode(mailbox, mode);
  }

  // The value comes from the mailbox record, so a declined confirmation needs no reset here. The
  // tooltip explains that same stored mode, not the one being chosen. While a change is running
  // the select is disabled, which keeps a second change from being started in this row before the
  // first has ended.
  return (
    <>
      <Tooltip
        content={t(
          outboundMode === 'automatic_send'
            ? 'mail.agentMailboxes.automaticSendDescription'
            : 'mail.agentMailboxes.manualReviewDescription',
        )}
      >
        <Select<OutboundMode>
          size="sm"
          aria-label={t('mail.agentMailboxes.outboundMode')}
          options={[
            { value: 'manual_confirmation', label: t('mail.agentMailboxes.manualReviewMode') },
            { value: 'automatic_send', label: t('mail.agentMailboxes.automaticSendMode') },
          ]}
          value={outboundMode}
          disabled={isBusy}
          onChange={choose}
        />
      </Tooltip>
      {isBusy && <Spinner size="sm" />}
    </>
  );
}
