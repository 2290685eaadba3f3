import type { ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { normalizeRoutePath } from '@/framework/navigation/routeManager';
import type { JoinApprovalStatus } from '@/framework/registry/endpointCommon';
import { BIND_PATH, isBindEntry } from '@/login/bind/bindEntry';
import { adoptLastSpace } from '../space/currentSpace';
import { getEnterpriseStandaloneHandlers, type StandaloneHandler, standalonePages } from './standalonePages';
import { persistStandaloneReturn } from './standaloneReturn';
import { adoptRenewedLogin, clearExpiredStandaloneSessionAndReload, ensureSession } from './standaloneSession';

const LOGIN_ROUTE = '/login';

/** The screens on the way into a space. */
export type JoinScreen =
  | { kind: 'approval'; status: JoinApprovalStatus }
  | { kind: 'joinSpace' }
  | { kind: 'inviteLanding'; inviteCode: string }
  | { kind: 'spaceGate' }
  | { kind: 'leaving' };

export type Screen =
  JoinScreen | { kind: 'signIn'; route: string } | { kind: 'standalone'; view: ReactNode } | { kind: 'main' };

export interface Visit {
  /** The address that the gate opened with. The main window pushes others later, which must not replace it. */
  address: URL;
  handlers: StandaloneHandler[];
}

export function thisVisit(): Visit {
  return { address: new URL(location.href), handlers: getEnterpriseStandaloneHandlers() };
}

/**
 * The screen that follows from the address, the session and the space; the first rule that applies wins. On the way
 * it may take over a stored session and the user's last space, which can be repeated without harm.
 */
export function chooseScreen(visit: Visit): Screen {
  return bindScreen() ?? standaloneScreen(visit) ?? inviteScreen(visit) ?? applicationScreen();
}

export function isLoginPath(path = ZERuv.route.addressPath()): boolean {
  return normalizeRoutePath(path).endsWith(LOGIN_ROUTE);
}

/** When a page is loaded, unless it is meant for a sign-in. */
export function takeUpRenewedLogin(): void {
  if (!isLoginPath() && ZERuv.route.addressPath() !== BIND_PATH) adoptRenewedLogin();
}

/** For screens that follow a sign-in on its own page: under its address, a reload would show the login form. */
export function leaveLoginPath(): void {
  const { route } = ZERuv;
  if (isLoginPath()) route.syncPath(route.addressPath().slice(0, -LOGIN_ROUTE.length) + location.search, 'replace');
}

function bindScreen(): Screen | undefined {
  const isAskedFor = ZERuv.route.addressPath() === BIND_PATH || isBindEntry();
  return isAskedFor && ZERuv.route.get(BIND_PATH) ? { kind: 'signIn', route: BIND_PATH } : undefined;
}

function standaloneScreen({ address: { pathname, search }, handlers }: Visit): Screen | undefined {
  for (const page of standalonePages(handlers).filter(({ match }) => match(pathname))) {
    if (!ensureSession({ persist: true })) {
      if (page.persistReturnOnAnonymous) persistStandaloneReturn();
      continue;
    }
    const view = page.render({ pathname, search, onSessionExpired: clearExpiredStandaloneSessionAndReload });
    if (!view) continue;
    page.enterSpace(search);
    return { kind: 'standalone', view };
  }
  return undefined;
}

function inviteScreen({ address: { searchParams } }: Visit): Screen | undefined {
  const inviteCode = searchParams.get('invite');
  if (!inviteCode || searchParams.get('action') === 'login') return undefined;
  ensureSession({ persist: false });
  return { kind: 'inviteLanding', inviteCode };
}

function applicationScreen(): Screen {
  const app = ZERuv.shared;
  if (!app.isLogined() || isLoginPath()) return { kind: 'signIn', route: LOGIN_ROUTE };
  if (adoptLastSpace()) app.spaceChecked = true;
  return { kind: app.currentSpaceId || app.spaceChecked ? 'main' : 'spaceGate' };
}
