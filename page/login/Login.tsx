import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { lateView } from '@/framework/late/lateView';
import { endInterruptedTyping } from '@/framework/session/interruptedTyping';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { LoginFrame } from './LoginFrame';
import { LoginVM } from './LoginVM';
import { LoginType } from './loginTypes';
import { AccountPane } from './panes/AccountPane';
import { loginT } from './texts/loginT';

const RegisterPane = lateView(() => import('./panes/RegisterPane').then((m) => m.default));
const ResetPane = lateView(() => import('./panes/ResetPane').then((m) => m.default));
const QrPane = lateView(() => import('./qr/QrPane').then((m) => m.default));

type Mode = LoginVM['loginType'];

const LATE_PANES: Partial<Record<Mode, { load(): Promise<unknown> }>> = {
  [LoginType.register]: RegisterPane.code,
  [LoginType.forgetPassword]: ResetPane.code,
  [LoginType.qrcode]: QrPane.code,
};

/** What a user without a session sees. */
export function Login() {
  // Every text below follows the locale through this one subscription.
  const { t } = useI18n();
  const vm = useViewModel(() => new LoginVM());
  const mode = useArrivedMode(vm.loginType);
  useEffect(endInterruptedTyping, []);

  return (
    <LoginFrame cover={vm.oidc.oidcResuming && <OidcResumingOverlay vm={vm} />}>
      {vm.storesNothing && (
        <Notice tone="warning" className="vz-login__notice">
          {loginT('login.storageBlocked')}
        </Notice>
      )}
      {vm.hasSessionEnded && <Notice className="vz-login__notice">{t('base.api.error.sessionExpired')}</Notice>}
      {vm.inviteInfo && <InviteBanner invite={vm.inviteInfo} />}
      <Pane shown={mode === LoginType.phone}>
        <AccountPane vm={vm} />
      </Pane>
      <Pane shown={mode === LoginType.register}>
        <RegisterPane vm={vm} />
      </Pane>
      <Pane shown={mode === LoginType.forgetPassword}>
        <ResetPane vm={vm} />
      </Pane>
      <Pane shown={mode === LoginType.qrcode}>
        <QrPane vm={vm} />
      </Pane>
    </LoginFrame>
  );
}

/** A pane stays in view until the script of the next one has arrived, or has failed. */
function useArrivedMode(wanted: Mode): Mode {
  const [arrived, setArrived] = useState(wanted);
  useEffect(() => {
    let current = true;
    void Promise.allSettled([LATE_PANES[wanted]?.load()]).then(() => current && setArrived(wanted));
    return () => {
      current = false;
    };
  }, [wanted]);
  return LATE_PANES[wanted] ? arrived : wanted;
}

/** Mounted when it is first shown and kept from then on, so that typed text survives a change of mode. */
function Pane({ shown, children }: { shown: boolean; children: ReactNode }) {
  const pane = useRef<HTMLDivElement>(null);
  const [visited, setVisited] = useState(shown);
  if (shown && !visited) setVisited(true);

  // The link that led here has just been hidden, and the focus with it.
  useEffect(() => {
    if (shown) pane.current?.querySelector<HTMLElement>('input, button')?.focus();
  }, [shown]);

  return (
    <div ref={pane} hidden={!shown}>
      {visited && children}
    </div>
  );
}

function InviteBanner({ invite }: { invite: SpaceInviteInfo }) {
  const values = { count: invite.member_count, max: invite.max_users };
  return (
    <aside className="vz-login__invite">
      <p>
        {loginT('login.invite')} <strong>{invite.space_name}</strong>
      </p>
      <p className="vz-login__hint">
        {loginT(invite.max_users > 0 ? 'login.memberCountWithMax' : 'login.memberCount', { values })}
      </p>
    </aside>
  );
}

function OidcResumingOverlay({ vm }: { vm: LoginVM }) {
  return (
    <div className="vz-login__waiting">
      <Spinner size="lg" />
      <p role="status">{loginT('oidc.resuming', { values: { provider: vm.oidc.oidcResumingProviderName } })}</p>
      <VZButton onClick={() => vm.oidc.cancelOidcLogin()}>{loginT('common.cancel')}</VZButton>
    </div>
  );
}
