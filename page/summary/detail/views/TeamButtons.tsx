// What the user does for a team, offered in more than one place of the page.
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { useDetail } from '../detailContext';
import { endedInVain } from '../model/detailRules';

/** Hands in the user's report. While feedback is rewriting it, the team would get the old text. */
export function SubmitButton() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { task } = actions;
  useListener(task);
  if (endedInVain(state)) return null;
  return (
    <VZButton
      size="sm"
      variant="primary"
      disabled={task.isBusy || state.refinement !== undefined}
      onClick={() => task.submitPersonal()}
    >
      {t('summary.detail.submitToAll')}
    </VZButton>
  );
}

export function InvitationAnswers() {
  const { t } = useI18n();
  const { task } = useDetail().actions;
  useListener(task);
  return (
    <>
      <VZButton size="sm" variant="primary" disabled={task.isBusy} onClick={() => task.respond('accept')}>
        {t('summary.action.accept')}
      </VZButton>
      <VZButton size="sm" disabled={task.isBusy} onClick={() => task.respond('reject')}>
        {t('summary.action.reject')}
      </VZButton>
    </>
  );
}
