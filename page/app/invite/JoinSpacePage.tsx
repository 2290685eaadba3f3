/*
 * Leads a user without a space through three cards: the choice of a way in, the code field and the
 * invitation to confirm. `JoinSpaceVM` holds the step, while this component draws it and passes
 * clicks on. A verified code moves the user from the field to the invitation; a created space or a
 * completed join ends in `onSuccess`.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { isSpaceFull } from '@/im/spaces/spaceRecords';
import { InviteCodeForm } from './InviteCodeForm';
import { BackButton, JoinCard, LogoutLink } from './JoinCard';
import { JoinSpaceVM } from './JoinSpaceVM';
import { inviteNeedsSpace } from './joinPendingInvite';
import { SpaceChoice } from './SpaceChoice';
import { SpaceInvitation } from './SpaceInvitation';

export function JoinSpacePage({ onSuccess }: { onSuccess: () => void }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new JoinSpaceVM(onSuccess));
  const { step } = vm;
  const logout = <LogoutLink label={t('app.joinSpace.logout')} />;

  if (step.name === 'home') {
    // Changes only the title and the description; the choices below stay the same.
    const needsSpace = inviteNeedsSpace();
    // With `||`, an empty name gets the fallback as well as a missing one.
    const values = { appName: ZERuv.config.appName || 'Pelmark' };
    return (
      <JoinCard
        sign="👋"
        title={needsSpace ? t('app.invite.needSpace.title') : t('app.joinSpace.welcome', { values })}
        description={t(needsSpace ? 'app.invite.needSpace.hint' : 'app.joinSpace.homeSubtitle')}
        footer={logout}
      >
        <SpaceChoice
          joinLabel={t('app.joinSpace.inputInviteJoin')}
          onJoin={() => vm.showCodeInput()}
          onCreated={(spaceId) => vm.enter(spaceId)}
        />
      </JoinCard>
    );
  }

  // The typed text lives in the view model, so it is still there when the user returns from the
  // invitation to correct it.
  if (step.name === 'join') {
    return (
      <JoinCard
        sign="📩"
        title={t('app.joinSpace.inputInviteTitle')}
        description={t('app.joinSpace.inputInviteSubtitle')}
        footer={logout}
      >
        <InviteCodeForm
          code={vm.inviteCode}
          submitLabel={t('app.joinSpace.verifyInvite')}
          busy={vm.busy}
          onChange={(code) => vm.setInviteCode(code)}
          onSubmit={() => void vm.verify()}
          onBack={() => vm.showHome()}
        />
      </JoinCard>
    );
  }

  // Only `join-confirm` is left, so `step.info` exists. If the space is full, entering another
  // code and logging out remain possible.
  const full = isSpaceFull(step.info);
  return (
    <SpaceInvitation info={step.info} limitText="app.joinSpace.memberCountWithLimit" footer={logout}>
      <VZButton
        variant="primary"
        size="lg"
        autoFocus
        loading={vm.busy}
        disabled={full}
        onClick={() => void vm.confirm()}
      >
        {t(full ? 'app.invite.spaceFull' : 'app.joinSpace.confirmJoin')}
      </VZButton>
      <BackButton label={t('app.joinSpace.reenterInvite')} onClick={() => vm.showCodeInput()} />
    </SpaceInvitation>
  );
}
