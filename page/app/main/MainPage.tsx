/*
 * Assembles the main window from three view models, for the menus, the spaces and the updates, and
 * passes their state and handlers down to the rail, the columns and the dialogs. The layout hands
 * over a queue for each column, which is bound to the matching route, so that pages pushed from
 * elsewhere land there. The onboarding is drawn beside the window and not inside it, because the
 * window is inert for as long as the onboarding is open.
 */
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import {
  quitDesktopApp,
  sendDesktopCancelUpdateDownload,
  sendDesktopUpdateApp,
} from '@/framework/desktop/desktopBridge';
import { CHAT_CONTENT_MIN_WIDTH } from '@/framework/layout/layoutWidths';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { LazyOnboarding } from '@/login/onboarding/LazyOnboarding';
import { shouldGateMainOnboarding } from '@/login/onboarding/seen';
import { SpaceCreate } from '@/spaces/create/SpaceCreate';
import { JoinSpaceModalConnected } from '@/spaces/join/JoinSpaceModalConnected';
import { VZLayout } from '../layout/VZLayout';
import { NavRail } from '../navRail/NavRail';
import { EmptyStateIllustration } from './EmptyStateIllustration';
import { MainContentLeft } from './MainContentLeft';
import { MainVM } from './MainVM';
import { SpacesVM } from './SpacesVM';
import { spaceManagementAction } from './spaceManagement';
import { UpdateVM } from './UpdateVM';
import { useMePanel } from './useMePanel';
import './MainPage.css';

/**
 * One element for the life of the module. React can skip it when the page is drawn again, since
 * the reference stays the same.
 */
const emptyState = <EmptyStateIllustration />;

/** The window that a signed-in user with a space works in. */
export function MainPage() {
  const vm = useViewModel(() => new MainVM());
  const spaces = useViewModel(() => new SpacesVM());
  const update = useViewModel(() => new UpdateVM());
  const me = useMePanel();
  const [settingSelected, setSettingSelected] = useState(false);
  // Whether the first run is due is asked once, at the first drawing. Later only the settings open
  // the onboarding again, as 'guide', which forces it to show and skips the intro.
  const [onboarding, setOnboarding] = useState<'firstRun' | 'guide' | undefined>(() =>
    shouldGateMainOnboarding() ? 'firstRun' : undefined,
  );
  // Listens only while the onboarding is open. The returned function ends the subscription when it
  // closes or changes its kind.
  useEffect(() => {
    if (!onboarding) return;
    // At once, since the chat that a clicked notification opens takes the focus, and can't while it is inert.
    return subscribeBus('vz:conversation-shown', () => flushSync(() => setOnboarding(undefined)));
  }, [onboarding]);

  // Built here since it draws on all three view models; the layout only decides where it goes.
  const rail = (
    <NavRail
      menusList={vm.menusList}
      currentMenus={vm.currentMenus}
      onMenuClick={vm.handleMenuClick}
      onAvatarClick={() => void me.open()}
      hasNewVersion={update.hasNewVersion}
      onDismissNewVersion={update.markVersionRead}
      spaceSwitcher={{
        spaces: spaces.allSpaces,
        currentSpaceId: ZERuv.shared.currentSpaceId,
        // Each opening of the switcher asks for a refresh, and nobody waits for it: the list known
        // so far is shown meanwhile.
        onOpen: () => void spaces.refreshSpaces(),
        onSpaceSelect: spaces.handleSwitcherChoice,
        onJoinSpace: () => spaces.showDialog('join'),
        onCreateSpace: () => spaces.showDialog('create'),
        onSpaceManagement: spaceManagementAction(spaces.allSpaces),
      }}
      settings={{
        ...update.state,
        settingSelected,
        onToggleSetting: () => setSettingSelected((open) => !open),
        onOpenOnboarding: () => setOnboarding('guide'),
        onSetShowAppVersion: update.setShowAppVersion,
        onInstallUpdate: sendDesktopUpdateApp,
        onCancelUpdateDownload: sendDesktopCancelUpdateDownload,
        onQuitApp: quitDesktopApp,
      }}
    />
  );

  // `inert` takes focus and clicks from the whole window, its dialogs included. `aria-hidden`
  // becomes undefined rather than false, which leaves the attribute out.
  return (
    <>
      <div className="vz-main" inert={!!onboarding} aria-hidden={!!onboarding || undefined}>
        <VZLayout
          contentMinWidth={vm.currentMenus?.id === 'chat' ? CHAT_CONTENT_MIN_WIDTH : undefined}
          onRenderTab={() => rail}
          contentLeft={<MainContentLeft vm={vm} />}
          contentRight={emptyState}
          onLeftContext={(queue) => ZERuv.routeLeft.bind(queue)}
          onRightContext={(queue) => ZERuv.routeRight.bind(queue)}
        />
        {me.panel}
        <SpaceDialogs vm={spaces} />
      </div>
      {onboarding && (
        <LazyOnboarding
          forceVisible={onboarding === 'guide'}
          skipIntro={onboarding === 'guide'}
          onDismiss={() => setOnboarding(undefined)}
        />
      )}
    </>
  );
}

/**
 * Both dialogs are always rendered, and the one value `vm.dialog` decides which is visible, so the
 * two can't be open together.
 */
function SpaceDialogs({ vm }: { vm: SpacesVM }) {
  const host = { onClose: () => vm.showDialog(undefined), onSuccess: vm.handleSpaceAdded };
  return (
    <>
      <JoinSpaceModalConnected visible={vm.dialog === 'join'} {...host} />
      <SpaceCreate visible={vm.dialog === 'create'} {...host} />
    </>
  );
}
