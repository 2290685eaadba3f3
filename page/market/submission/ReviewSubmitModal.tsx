/*
 * Shows the dialog for one review request and ties its buttons to the view model it creates.
 * Closing by hand goes through `leave` and does nothing while a request runs; a request that
 * succeeds hands its notice to the host and closes directly. The fields and the line about the
 * frozen items read the same view model.
 */
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SubmissionFields } from '../parts/SubmissionFields';
import { ReviewSubmissionVM, type ReviewTarget } from './ReviewSubmissionVM';
import './ReviewSubmitModal.css';

interface ReviewSubmitModalProps {
  target: ReviewTarget;
  /** The host shows the notice; the dialog then closes. */
  onSubmitted(notice: string): void;
  onClose(): void;
}

/** Offers an expert or a squad, as it is stored now, to the organization. Mount it for one opening. */
export function ReviewSubmitModal({ target, onSubmitted, onClose }: ReviewSubmitModalProps) {
  const { t } = useI18n();
  // The constructor takes the version and any kept text from `target`, so one dialog has to stay
  // with one target.
  const vm = useViewModel(() => new ReviewSubmissionVM(target));
  const title = t(target.isUpgrade ? 'skillMarket.plugin.actionUpgrade' : 'skillMarket.plugin.actionPublish');
  const leave = useUnfinishedWork(vm);
  // While a request runs, `||` ends here, so neither Cancel nor the modal's own closing reaches
  // `leave`.
  const close = () => vm.isSubmitting || leave(onClose);

  async function submit() {
    const notice = await vm.submit();
    // `undefined` stands for a refused, failed or outdated attempt. The dialog stays open, and
    // `vm.error` tells the reason if there is one.
    if (notice === undefined) return;
    onSubmitted(notice);
    // Not `close`: the changelog is still filled in, so the view model would count as unfinished
    // although its text has been sent.
    onClose();
  }

  return (
    <VZModal
      visible
      width={520}
      title={title}
      options={{ closable: !vm.isSubmitting }}
      className="vz-review-submission"
      onCancel={close}
      footer={
        <>
          <VZButton disabled={vm.isSubmitting} onClick={close}>
            {t('mcp.review.cancel')}
          </VZButton>
          <VZButton variant="primary" loading={vm.isSubmitting} disabled={!vm.maySubmit} onClick={submit}>
            {title}
          </VZButton>
        </>
      }
    >
      <Notice tone="info">
        {target.isUpgrade
          ? t('skillMarket.review.upgradeNotice', { values: { version: target.version ?? '' } })
          : t('skillMarket.review.firstListingNotice')}
      </Notice>
      <SubmissionFields vm={vm} disabled={vm.isSubmitting} />
      <FrozenItems vm={vm} />
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
    </VZModal>
  );
}

/** Says how much the request takes along, which can't be chosen. */
function FrozenItems({ vm: { snapshot, load } }: { vm: ReviewSubmissionVM }) {
  const { t } = useI18n();
  if (snapshot.status === 'loading') return <p role="status">{t('mcp.review.relationsLoading')}</p>;
  if (snapshot.status === 'ready') {
    return <p role="status">{t('mcp.review.relationsFrozen', { values: { count: snapshot.relations.length } })}</p>;
  }
  // `load` is an arrow property and works without its object. It goes back to `loading` at once,
  // which takes this button away until the answer.
  const retry = (
    <VZButton size="sm" onClick={load}>
      {t('mcp.list.retry')}
    </VZButton>
  );
  // The other two states have returned above, so this is `failed` and has a `reason`.
  return (
    <Notice tone="error" action={retry}>
      {snapshot.reason}
    </Notice>
  );
}
