/*
 * Puts a question before three deeds on a mailbox: taking away its agent, deleting it, and letting
 * its mail go out automatically. Each function names the mailbox's address in the question and
 * calls the view model from onOk alone, so the gateway hears nothing until the user agrees. A
 * failed request needs no handling here, because the view model catches it and keeps it in
 * actionFailure.
 */
import { ShieldCheck, Trash2, Unlink } from 'lucide-react';
import type { ReactNode } from 'react';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { t } from '@/framework/text/i18n';
import type { AgentMailbox } from '../gateway/records';
import type { MailboxesVM } from './MailboxesVM';

// The questions close at once. The row shows that something is under way, and the list what has failed.

export function confirmDisconnect(vm: MailboxesVM, mailbox: AgentMailbox): void {
  vzConfirm({
    title: <Title icon={<Unlink size={20} />}>{t('mail.agentMailboxes.disconnectTitle')}</Title>,
    content: t('mail.agentMailboxes.disconnectConfirm', { values: { address: mailbox.address } }),
    okText: t('mail.agentMailboxes.disconnect'),
    okType: 'danger',
    // With void the handler answers undefined instead of the promise, so the dialog gets nothing
    // to wait for.
    onOk: () => void vm.disconnect(mailbox),
  });
}

export function confirmDeletion(vm: MailboxesVM, mailbox: AgentMailbox): void {
  vzConfirm({
    title: <Title icon={<Trash2 size={20} />}>{t('mail.agentMailboxes.deleteTitle')}</Title>,
    content: t('mail.agentMailboxes.deleteConfirm', { values: { address: mailbox.address } }),
    okText: t('mail.agentMailboxes.delete'),
    okType: 'danger',
    onOk: () => void vm.delete(mailbox),
  });
}

export function confirmAutomaticSend(vm: MailboxesVM, mailbox: AgentMailbox): void {
  vzConfirm({
    title: <Title icon={<ShieldCheck size={20} />}>{t('mail.agentMailboxes.enableAutomaticSendTitle')}</Title>,
    content: t('mail.agentMailboxes.enableAutomaticSendConfirm', { values: { address: mailbox.address } }),
    okText: t('mail.agentMailboxes.enableAutomaticSend'),
    startsOnCancel: true,
    // The view model sends nothing unless this record, as it was when the question opened, says
    // 'connected'.
    onOk: () => void vm.setOutboundMode(mailbox, 'automatic_send'),
  });
}

function Title({ icon, children }: { icon: ReactNode; children: string }) {
  return (
    <span className="vz-mailbox-question">
      {icon}
      {children}
    </span>
  );
}
