/*
 * Draws the page behind an invite link from the `face` of its view model, which decides when the
 * page changes. Loading, a missing space and an error each return early, so the code after them
 * can rely on `face.info`. The invitation itself offers joining to a signed-in visitor and the way
 * to the sign-in page to anybody else.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { isSpaceFull } from '@/im/spaces/spaceRecords';
import { InviteLandingVM } from './InviteLandingVM';
import { JoinCard, WaitingPage } from './JoinCard';
import { SpaceInvitation } from './SpaceInvitation';

export function InviteLanding({ inviteCode }: { inviteCode: string }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new InviteLandingVM(inviteCode));
  const { face } = vm;

  if (face.name === 'loading') return <WaitingPage />;

  if (face.name === 'needSpace') {
    return (
      <JoinCard
        testId="invite-landing-need-space"
        sign="🏠"
        title={t('app.invite.needSpace.title')}
        description={t('app.invite.needSpace.hint')}
      >
        <VZButton
          variant="primary"
          size="lg"
          data-testid="invite-landing-need-space-cta"
          onClick={() => vm.joinSpaceFirst()}
        >
          {t('app.invite.needSpace.cta')}
        </VZButton>
      </JoinCard>
    );
  }

  // The text comes ready for display. If the service gave no verdict, the view model loads again
  // behind this card and may replace it.
  if (face.name === 'error') {
    return (
      <JoinCard sign="❌" title={face.text}>
        <VZButton size="lg" onClick={() => vm.leave()}>
          {t('app.common.back')}
        </VZButton>
      </JoinCard>
    );
  }

  // A full space keeps its card, but the join button is disabled and says why, and a second button
  // offers the way out. A signed-out visitor gets the sign-in button either way.
  const full = isSpaceFull(face.info);
  return (
    <SpaceInvitation info={face.info} limitText="app.invite.memberCountWithLimit">
      {ZERuv.shared.isLogined() ? (
        <>
          <VZButton variant="primary" size="lg" loading={vm.busy} disabled={full} onClick={() => void vm.join()}>
            {t(full ? 'app.invite.spaceFull' : 'app.invite.joinSpace')}
          </VZButton>
          {full && (
            <VZButton size="lg" onClick={() => vm.leave()}>
              {t('app.common.back')}
            </VZButton>
          )}
          <p className="vz-join__note">
            {t('app.invite.signedInAs', { values: { name: ZERuv.loginInfo.selfDisplayName() } })}
          </p>
        </>
      ) : (
        <>
          <VZButton variant="primary" size="lg" data-testid="invite-landing-login-cta" onClick={() => vm.goToSignIn()}>
            {t('app.invite.loginAfterJoin')}
          </VZButton>
          <p className="vz-join__note">{t('app.invite.loginHint')}</p>
        </>
      )}
    </SpaceInvitation>
  );
}
