/*
 * Lists the webhooks of one group or thread and opens the dialogs that create, edit, reset and
 * delete them. `WebhookListVM` owns the list, the requests and the fresh addresses; the component
 * only remembers which form is open and which question was asked. A saved form and a confirmed
 * reset both end in `vm.pushUrls`, and as long as that is set the address dialog is shown.
 */
import { Plus, Webhook } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { afterDialogs } from '@/framework/controls/afterDialogs';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { type ConfirmHandle, vzConfirm } from '@/framework/controls/vzConfirm';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { IncomingWebhook } from '@/im/sources/incomingWebhookService';
import { ChannelWebhookCard } from './ChannelWebhookCard';
import { WebhookEditModal } from './edit/WebhookEditModal';
import { WebhookUrlModal } from './urls/WebhookUrlModal';
import { WebhookListVM } from './WebhookListVM';
import { canManageIncomingWebhook, type WebhookScope } from './webhookRules';
import './ChannelWebhookPanel.css';

/** The incoming webhooks of a group, or of one of its threads. Nothing of one scope lives on in the next. */
export function ChannelWebhookPanel(scope: WebhookScope) {
  // Another key makes React mount a new `Panel`, with its own view model, form and question. Group
  // g1 gets `g1:group` and its thread 7 gets `g1:7`, so moving between the two also starts afresh.
  return <Panel key={`${scope.channel.channelID}:${scope.threadShortId ?? 'group'}`} scope={scope} />;
}

function Panel({ scope }: { scope: WebhookScope }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new WebhookListVM(scope));
  // Undefined means closed, an empty object a form for a new webhook, and one with `webhook` an
  // edit of it.
  const [form, setForm] = useState<{ webhook?: IncomingWebhook }>();
  const confirm = useConfirmation(vm);
  const panel = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them may take away the button that had the focus
  useEffect(() => {
    // Acts only when the focus has fallen back to the body, so it isn't pulled away from where the
    // user has put it. The panel can receive it because of its `tabIndex` of -1.
    afterDialogs(() => document.activeElement === document.body && panel.current?.focus({ preventScroll: true }));
  }, [vm.failed, vm.items.length, vm.pushUrls]);

  // Appears in one place at a time: small above a list that has items, or medium in the empty
  // state.
  const addButton = (size: 'sm' | 'md') => (
    <VZButton
      variant="primary"
      size={size}
      icon={<Plus />}
      data-testid="webhook-create-btn"
      onClick={() => setForm({})}
    >
      {t('base.channelWebhook.add')}
    </VZButton>
  );

  // The order matters. The model starts with `loading` true and no items, so asking for the length
  // first would claim that there are no webhooks before the answer is in, and again after a failed
  // reading.
  function body() {
    if (vm.loading) return <Skeleton label={t('base.channelWebhook.loading')} rows={3} face={32} />;
    if (vm.failed) {
      const retry = <VZButton onClick={vm.retry}>{t('base.channelWebhook.retry')}</VZButton>;
      return <EmptyState error title={t('base.channelWebhook.error.loadFailed')} action={retry} />;
    }
    if (vm.items.length === 0) {
      return <EmptyState icon={<Webhook />} title={t('base.channelWebhook.empty')} action={addButton('md')} />;
    }
    return (
      <ul className="vz-webhooks__list">
        {vm.items.map((item) => (
          <ChannelWebhookCard
            key={item.webhook_id}
            item={item}
            creatorName={vm.creatorNameOf(item)}
            manageable={canManageIncomingWebhook(item, { isManager: vm.isManager, myUid: vm.myUid })}
            toggling={vm.togglingId === item.webhook_id}
            testable={vm.canTest(item)}
            onToggle={(enabled) => void vm.toggle(item, enabled)}
            onEdit={() => setForm({ webhook: item })}
            onRegenerate={() => confirm('regenerate', item)}
            onTest={() => void vm.test(item)}
            onDelete={() => confirm('delete', item)}
          />
        ))}
      </ul>
    );
  }

  return (
    <div ref={panel} className="vz-webhooks" tabIndex={-1}>
      <div className="vz-webhooks__intro">
        <p>{t(scope.threadShortId ? 'base.channelWebhook.threadScopeHint' : 'base.channelWebhook.description')}</p>
        {!vm.loading && vm.items.length > 0 && addButton('sm')}
      </div>
      {body()}
      {form && (
        <WebhookEditModal
          scope={{ ...scope, isManager: vm.isManager }}
          webhook={form.webhook}
          onClose={() => setForm(undefined)}
          onSaved={(created) => {
            // Closed before the addresses are handed over, so that their dialog doesn't open
            // beside the form. When `created` is undefined, no address dialog opens and the list
            // is just read again.
            setForm(undefined);
            vm.saved(created);
          }}
          onOutdated={() => vm.renew()}
        />
      )}
      {vm.pushUrls && <WebhookUrlModal response={vm.pushUrls} onClose={vm.closePushUrls} />}
    </div>
  );
}

/** Asks before a deed that ends an address. The question stays open after a failure, and goes with the panel. */
function useConfirmation(vm: WebhookListVM) {
  const { t } = useI18n();
  // A ref, since nothing rendered depends on the handle; it is kept only to close the question on
  // unmounting.
  const question = useRef<ConfirmHandle>(undefined);
  useEffect(() => () => question.current?.destroy(), []);

  return (deed: 'regenerate' | 'delete', webhook: IncomingWebhook) => {
    question.current = vzConfirm({
      title: t(`base.channelWebhook.${deed}.title`),
      content: t(`base.channelWebhook.${deed}.content`, { values: { name: webhook.name } }),
      okText: t(`base.channelWebhook.${deed}.confirm`),
      okType: 'danger',
      // `deed` names the model's method as well as the text keys, so a further one needs both. The
      // methods answer false instead of throwing, after the model has reported the error; the
      // throw here passes the failure on to the dialog.
      async onOk() {
        if (!(await vm[deed](webhook))) throw new Error(`The webhook's ${deed} has failed`);
      },
    });
  };
}
