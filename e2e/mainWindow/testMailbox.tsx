// A menu that uses all that the main window offers to a feature: it comes with the configuration, has a badge, a short
// title and a press operation, imposes a width and guards a draft. The journeys build it into a page of their own.
import { Mail } from 'lucide-react';
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { Menus } from '@/framework/navigation/menus';

export const testMailbox: AppModule = {
  id: () => 'TestMailbox',
  init() {
    ZERuv.route.register('/mail', () => <Sidebar />);
    ZERuv.menus.register('mail', () => (ZERuv.remoteConfig.mailOn ? mailMenu() : null), 4005);
    ZERuv.mittBus.on('vz:active-menu-changed', ({ menuId }) => {
      window.dispatchEvent(
        new CustomEvent('vz:layout-left-width', { detail: { width: menuId === 'mail' ? 250 : null } }),
      );
    });
  },
};

function mailMenu(): Menus {
  const icon = <Mail size={20} />;
  const showInbox = () => ZERuv.routeRight.replaceToRoot(<h1>Inbox</h1>);
  return { ...new Menus('mail', '/mail', 'Agent mailbox', icon, icon, showInbox), shortTitle: 'Mail', badge: 100 };
}

function Sidebar() {
  return (
    <button type="button" onClick={() => ZERuv.routeRight.replaceToRoot(<Draft />)}>
      Write
    </button>
  );
}

function Draft() {
  useUnfinishedWork({
    name: 'base.leaving.form',
    isUnfinished: () => true,
    ask: (leave) => ({ title: 'Discard the draft?', onOk: leave }),
  });
  return <h1>Draft</h1>;
}
