import type { ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { isMailAuthorizePath, MAIL_AUTHORIZE_PATH } from '@/mail/authorize/authorizeLink';
import { adoptLastSpace } from '../space/currentSpace';
import {
  isStandaloneSummaryPath,
  parseStandaloneSummaryShareId,
  parseStandaloneSummaryTaskNo,
} from './standalonePaths';

/** Serves addresses that open without the main window, to a signed-in user. */
export interface StandaloneHandler {
  match(path: string): boolean;
  /** When it yields nothing, the gate goes on to its other rules. */
  render(request: { pathname: string; search: string; onSessionExpired: () => void }): ReactNode;
  /** Whether a visitor who is signed out comes back here after signing in. */
  persistReturnOnAnonymous: boolean;
}

export interface StandalonePage extends StandaloneHandler {
  /** Settles the space that the page works in. */
  enterSpace(search: string): void;
}

/** An edition with further standalone pages lists them here. */
export function getEnterpriseStandaloneHandlers(): StandaloneHandler[] {
  return [];
}

/** All standalone pages, in the order in which they are asked. Their features supply the views as routes. */
export function standalonePages(handlers: StandaloneHandler[]): StandalonePage[] {
  const enterprisePages = handlers.map((handler) => ({ ...handler, enterSpace: adoptLastSpace }));
  return [mailAuthorization, ...enterprisePages, sharedSummary, summary];
}

const mailAuthorization: StandalonePage = {
  match: isMailAuthorizePath,
  render: ({ onSessionExpired }) => ZERuv.route.get(MAIL_AUTHORIZE_PATH, { onSessionExpired }),
  persistReturnOnAnonymous: true,
  enterSpace: adoptLastSpace,
};

const sharedSummary: StandalonePage = {
  match: (path) => parseStandaloneSummaryShareId(path) !== null,
  render: ({ pathname }) => ZERuv.route.get('/s/share/:shareId', { shareId: parseStandaloneSummaryShareId(pathname) }),
  persistReturnOnAnonymous: true,
  enterSpace: applyStandaloneSummarySpaceFromQuery,
};

const summary: StandalonePage = {
  match: isStandaloneSummaryPath,
  render: ({ pathname }) =>
    ZERuv.route.get('/s/:taskId', { taskId: parseStandaloneSummaryTaskNo(pathname), emitSelection: true }),
  persistReturnOnAnonymous: true,
  enterSpace: applyStandaloneSummarySpaceFromQuery,
};

function applyStandaloneSummarySpaceFromQuery(search: string): void {
  const query = new URLSearchParams(search);
  const spaceId = query.get('sp') || query.get('space');
  if (spaceId) ZERuv.shared.currentSpaceId = spaceId;
  else adoptLastSpace();
}
