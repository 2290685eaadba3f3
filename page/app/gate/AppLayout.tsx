import { ZERuv } from '@/framework/app/ZERuv';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { GateVM } from './GateVM';
import { JoinScreens, MainWindow } from './lazyViews';

/**
 * The root gate. It has no `Suspense` on purpose: while a screen downloads, React then leaves the one before it
 * standing, and shows the new one the moment it is there.
 */
export function AppLayout() {
  const { t } = useI18n();
  useViewModel(() => ZERuv.shared);
  const gate = useViewModel(() => new GateVM());
  const screen = gate.screen();

  switch (screen.kind) {
    case 'signIn':
      return ZERuv.route.get(screen.route) || <div>{t('app.layout.noLoginModule')}</div>;
    case 'standalone':
      return screen.view;
    case 'main':
      return <MainWindow />;
    default:
      return <JoinScreens screen={screen} onJoined={gate.leaveJoinPage} onDismissApproval={gate.dismissApproval} />;
  }
}
