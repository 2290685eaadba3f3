import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { removeSidFromPath } from '@/framework/session/sessionScope';
import { ConnectStatus } from '@/imClient/connectManager';
import { chooseScreen, thisVisit } from './chooseScreen';
import { isSafeReturnPath } from './standaloneReturn';

/**
 * A link may be opened with a session that turns out to have expired. The logout then loads the link again, not the
 * sign-in page, and the gate leads there as it does for anybody who is signed out.
 */
export function keepWayBackToLink(): void {
  const visit = thisVisit();
  const { pathname, search, hash, searchParams } = visit.address;
  const link = removeSidFromPath(pathname + search + hash);
  const invite = searchParams.get('invite');
  if (invite) ZERuv.shared.wayBack = `/?${new URLSearchParams({ invite })}`;
  else if (isSafeReturnPath(link, visit.handlers)) ZERuv.shared.wayBack = link;
  else return;

  currentImRuntime().connectManager.addConnectStatusListener((status) => {
    // The session was good and the link has led into the application: it is done with.
    if (status === ConnectStatus.connected && chooseScreen(visit).kind === 'main') ZERuv.shared.wayBack = undefined;
  });
}
