/*
 * Tells the user that a request to join has to be approved, and leaves it to `onDismiss` to go on.
 */
import { VZButton } from '@/framework/controls/VZButton';
import type { JoinApprovalStatus } from '@/framework/registry/endpointCommon';
import { useI18n } from '@/framework/text/I18nProvider';
import { JoinCard } from './JoinCard';

export function JoinApprovalResult({ status, onDismiss }: { status: JoinApprovalStatus; onDismiss: () => void }) {
  const { t } = useI18n();
  // The texts know two cases only: a status other than `pending` gets the check mark and the
  // submitted wording.
  const pending = status === 'pending';
  return (
    <JoinCard
      sign={pending ? '⏳' : '✅'}
      title={t(pending ? 'app.joinApproval.pendingTitle' : 'app.joinApproval.submittedTitle')}
      description={t(pending ? 'app.joinApproval.pendingDesc' : 'app.joinApproval.submittedDesc')}
    >
      <VZButton variant="primary" size="lg" autoFocus onClick={onDismiss}>
        {t('app.joinApproval.ok')}
      </VZButton>
    </JoinCard>
  );
}
