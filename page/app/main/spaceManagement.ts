import { ZERuv } from '@/framework/app/ZERuv';
import { getDesktopLinksBridge } from '@/framework/desktop/desktopBridge';
import { isShellDocument } from '@/framework/desktop/shellDocument';
import { webOrigin } from '@/framework/navigation/docLink';
import { isHttpOrigin } from '@/framework/rest/webOrigin';
import { isSpaceAdminOrOwner } from '@/im/model/roles';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';
import { buildSpaceAdminUrl } from '../space/spacePersistence';

/**
 * The way to the administration, for those who manage any space. The shell's window holds only the chat, so from
 * there it opens in the browser.
 */
export function spaceManagementAction(spaces: readonly Pick<SpaceRecord, 'role'>[]): (() => void) | undefined {
  if (!spaces.some(({ role }) => isSpaceAdminOrOwner(role))) return undefined;
  const path = () => buildSpaceAdminUrl(ZERuv.shared.currentSpaceId);
  if (!isShellDocument()) return () => location.assign(path());

  const links = getDesktopLinksBridge();
  const origin = webOrigin();
  if (!links || !isHttpOrigin(origin)) return undefined;
  return () => {
    links.openExternal(origin + path()).catch((error) => console.warn('[Main] Failed to open the browser:', error));
  };
}
