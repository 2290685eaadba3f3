/*
 * Draws the primary button that finishes a page, taking its loading and disabled looks from a
 * state object that it is given.
 */
import { VZButton } from '../controls/VZButton';
import { useI18n } from '../text/I18nProvider';
import { useListener } from '../viewModel/useViewModel';
import type { FinishButtonState } from './finishButtonState';

export function FinishButton({
  state,
  className,
  onFinish,
}: {
  state: FinishButtonState;
  className?: string;
  onFinish?: () => void;
}) {
  const { t } = useI18n();
  // The state changes in place under the same reference, so without this subscription the button
  // would keep its old look.
  useListener(state);
  return (
    <VZButton
      variant="primary"
      className={className}
      loading={state.isLoading}
      disabled={state.isDisabled}
      onClick={() => onFinish?.()}
    >
      {t('base.common.done')}
    </VZButton>
  );
}
