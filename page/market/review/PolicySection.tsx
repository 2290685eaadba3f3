/*
 * Shows a switch for automatic approval in a space, together with its errors, and asks before it
 * is turned off. The view model holds all state: turning on saves at once, turning off only opens
 * the question, and its confirmation saves. While the stored setting isn't known, no switch is
 * drawn, so that no guessed position is shown.
 */
import { TriangleAlert } from 'lucide-react';
import { useId } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { Switch } from '@/framework/controls/Switch';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { PolicyVM } from './PolicyVM';

/** Lets a reviewer have the space approve everything by itself. */
export function PolicySection() {
  const { t } = useI18n();
  const vm = useViewModel(() => new PolicyVM());
  // Ties the section to its heading, which gives it its accessible name.
  const id = useId();
  const { isAutomatic, loadError, saveError, isSaving } = vm;
  return (
    <section aria-labelledby={id} className="vz-review-policy">
      <div>
        <h3 id={id}>{t('skillMarket.review.policyTitle')}</h3>
        <p>{t('skillMarket.review.policyDescription')}</p>
        {(loadError || saveError) && <Notice tone="error">{loadError || saveError}</Notice>}
      </div>
      {isAutomatic !== undefined && (
        <Switch checked={isAutomatic} loading={isSaving} onChange={vm.press}>
          {t(isAutomatic ? 'skillMarket.review.policyEnabled' : 'skillMarket.review.policyDisabled')}
        </Switch>
      )}
      {vm.isAsking && <DisableQuestion vm={vm} />}
    </section>
  );
}

/**
 * Stays open while saving and after a failure, which it shows itself; a successful save closes it
 * through isAsking.
 */
function DisableQuestion({ vm }: { vm: PolicyVM }) {
  const { t } = useI18n();
  return (
    <VZModal
      visible
      width={460}
      title={t('skillMarket.review.policyDisableTitle')}
      onCancel={vm.keep}
      footerConfig={{
        // Wrapped in a function because save is an ordinary method that needs its "this"; keep is
        // an arrow field and can be passed bare.
        onOk: () => vm.save(false),
        okText: t('skillMarket.review.policyDisableAction'),
        cancelText: t('skillMarket.common.cancel'),
        isOkLoading: vm.isSaving,
        isCancelDisabled: vm.isSaving,
        isDanger: true,
      }}
    >
      <div className="vz-review-reason">
        <h3>
          <TriangleAlert size={16} aria-hidden />
          {t('skillMarket.review.policyDisableHeading')}
        </h3>
        <p>{t('skillMarket.review.policyDisableConfirm')}</p>
        {vm.saveError && <Notice tone="error">{vm.saveError}</Notice>}
      </div>
    </VZModal>
  );
}
