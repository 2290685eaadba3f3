/*
 * Shows a waiting page until the view model knows whether there is a space to enter, and otherwise
 * a card for joining or creating one. `SpaceGateVM` does the entering itself, so this component
 * reports no success to a parent.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { InviteCodeForm } from './InviteCodeForm';
import { JoinCard, LogoutLink, WaitingPage } from './JoinCard';
import { SpaceChoice } from './SpaceChoice';
import { SpaceGateVM } from './SpaceGateVM';

export function SpaceGate() {
  const { t } = useI18n();
  const vm = useViewModel(() => new SpaceGateVM());
  if (vm.face === 'loading') return <WaitingPage />;

  // Both faces share one card, so the title and the logout stay put while the content changes. A
  // created space is not entered by its id here: `checkSpaces` runs again and picks the space.
  return (
    <JoinCard
      className="vz-spacegate"
      sign="👋"
      title={t('app.spaceGate.welcome', { values: { appName: ZERuv.config.appName } })}
      description={t('app.spaceGate.subtitle')}
      footer={<LogoutLink label={t('app.spaceGate.logout')} />}
    >
      {vm.face === 'choice' ? (
        <SpaceChoice
          joinLabel={t('app.spaceGate.joinByInvite')}
          onJoin={() => vm.show('inviteCode')}
          onCreated={() => void vm.checkSpaces()}
        />
      ) : (
        <InviteCodeForm
          code={vm.inviteCode}
          submitLabel={t('app.spaceGate.join')}
          busy={vm.busy}
          onChange={(code) => vm.setInviteCode(code)}
          onSubmit={() => void vm.joinSpace()}
          onBack={() => vm.show('choice')}
        />
      )}
    </JoinCard>
  );
}
