/*
 * Shows the forwarding rules of one mailbox and lets the user add, edit, switch and delete them.
 * The page, its rows and the editor share one RulesVM: they call it for each change and draw what
 * it holds. Only the question whether the editor is open, and on which rule, is state of the page
 * itself. A failed load takes the place of the list, while a failed change is told above it and
 * leaves the list in view.
 */
import { ArrowLeft, Forward, Pencil, Plus, RefreshCw, ShieldCheck, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { Switch } from '@/framework/controls/Switch';
import { VZButton } from '@/framework/controls/VZButton';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getErrorMessage } from '../gateway/failures';
import type { AgentMailbox, MailRule } from '../gateway/records';
import { MailPageFrame, MailPageSection } from '../manage/MailPageFrame';
import { ReloadingArea } from '../ReloadingArea';
import { summarizeConditions } from './conditions';
import { RuleEditor } from './RuleEditor';
import { RulesVM } from './RulesVM';
import './MailRuleManagementFeature.css';

/** The page of a mailbox's forwarding rules, on top of the one that lists the mailboxes. */
export function MailRuleManagementFeature({ mailbox }: { mailbox: AgentMailbox }) {
  const { t } = useI18n();
  // RulesVM takes the id once and keeps it for good, so another mailbox needs another model.
  const vm = useViewModel(() => new RulesVM(mailbox.id));
  /** The editor is open on a rule, or on a new one. */
  const [editing, setEditing] = useState<{ rule?: MailRule }>();
  // A failed save sets actionFailure as well, so it shows here behind the editor and not only in
  // the form. The next change clears it.
  const { actionFailure, loading, rules } = vm;
  // Used twice, in the page's head and in the empty list. The empty object means a new rule and
  // still counts as open, where undefined means closed.
  const create = (
    <VZButton icon={<Plus />} onClick={() => setEditing({})}>
      {t('mail.rules.create')}
    </VZButton>
  );
  // The editor gets the rule as it was when the pencil was pressed; a reload that replaces the
  // list doesn't exchange it.
  return (
    <MailPageFrame
      leading={
        <IconButton icon={<ArrowLeft />} label={t('mail.actions.back')} onClick={() => ZERuv.routeRight.pop()} />
      }
      title={t('mail.rules.title')}
      description={t('mail.rules.description', { values: { address: mailbox.address } })}
      actions={
        <>
          <IconButton icon={<RefreshCw />} label={t('mail.actions.refresh')} onClick={vm.reload} />
          {create}
        </>
      }
    >
      <div className="vz-mail-rules__security">
        <ShieldCheck size={16} />
        <p>
          <b>{t('mail.rules.securityTitle')}</b> {t('mail.rules.securityDescription')}
        </p>
      </div>
      {actionFailure && <Notice tone="error">{getErrorMessage(actionFailure.error, t('mail.error.fallback'))}</Notice>}
      <MailPageSection
        title={t('mail.rules.listTitle')}
        note={t('mail.rules.count', { values: { count: rules.length } })}
      >
        <ReloadingArea loading={loading} label={t('mail.rules.loading')} rows={2} className="vz-mail-rules">
          <Rules vm={vm} create={create} onEdit={(rule) => setEditing({ rule })} />
        </ReloadingArea>
      </MailPageSection>
      {editing && (
        <RuleEditor vm={vm} address={mailbox.address} rule={editing.rule} onClose={() => setEditing(undefined)} />
      )}
    </MailPageFrame>
  );
}

interface RulesProps {
  vm: RulesVM;
  create: ReactNode;
  /**
   * Hands over the whole rule, since the form is filled from it and saved under its id.
   */
  onEdit(rule: MailRule): void;
}

function Rules({ vm, create, onEdit }: RulesProps) {
  const { t } = useI18n();
  const { rules, loading, loadFailure } = vm;
  // This comes before the check for an empty list, or a failed first load would read as a mailbox
  // without rules. The rules loaded earlier stay in the model meanwhile, and show again as soon as
  // a retry clears the failure.
  if (loadFailure) {
    const reason = getErrorMessage(loadFailure.error, t('mail.error.fallback'));
    const retry = <VZButton onClick={vm.reload}>{t('mail.actions.retry')}</VZButton>;
    return <EmptyState error title={t('mail.error.title')} description={reason} action={retry} />;
  }
  // While the first load runs the list is empty but not yet known to be, so the invitation to
  // create a rule has to wait.
  if (rules.length === 0) {
    return loading ? null : (
      <EmptyState
        icon={<Forward />}
        title={t('mail.rules.emptyTitle')}
        description={t('mail.rules.emptyDescription')}
        action={create}
      />
    );
  }
  return (
    <ul>
      {rules.map((rule) => (
        <RuleRow key={rule.id} vm={vm} rule={rule} onEdit={() => onEdit(rule)} />
      ))}
    </ul>
  );
}

/**
 * The switch is fed from the rule and not from state of its own. The rule is replaced only after
 * the gateway has answered, so a failed change leaves it as it was.
 */
function RuleRow({ vm, rule, onEdit }: { vm: RulesVM; rule: MailRule; onEdit(): void }) {
  const { t } = useI18n();
  const { name, enabled, forwardTargets } = rule;
  // The switch's label names what a press will do, the text beside the name what holds now: an
  // enabled rule has the label for disabling.
  return (
    <li className={classNames('vz-mail-rule', !enabled && 'vz-mail-rule--off')}>
      <Switch
        checked={enabled}
        aria-label={t(enabled ? 'mail.rules.disable' : 'mail.rules.enable')}
        onChange={(next) => void vm.setEnabled(rule, next)}
      />
      <div className="vz-mail-rule__text">
        <p>
          <b>{name}</b> <span>{t(enabled ? 'mail.rules.enabled' : 'mail.rules.disabled')}</span>
        </p>
        <p>
          <span>{t('mail.rules.when')}</span> {summarizeConditions(rule, t)} <span aria-hidden>→</span>{' '}
          <span>{t('mail.rules.then')}</span>{' '}
          {t('mail.rules.summary.forward', { values: { value: forwardTargets.join(', ') } })}
        </p>
      </div>
      <IconButton icon={<Pencil />} label={t('mail.rules.edit')} onClick={onEdit} />
      <IconButton
        danger
        icon={<Trash2 />}
        label={t('mail.actions.delete')}
        loading={vm.deletingId === rule.id}
        onClick={() =>
          vzConfirm({
            title: t('mail.rules.deleteTitle'),
            content: t('mail.rules.deleteConfirm', { values: { name } }),
            okText: t('mail.actions.delete'),
            okType: 'danger',
            // Nothing is returned, so the dialog gets no promise to wait for. Progress shows on
            // the row's button through deletingId, and a failure in the notice above the list.
            onOk: () => void vm.remove(rule),
          })
        }
      />
    </li>
  );
}
