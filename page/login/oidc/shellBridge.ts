import { IPC_OIDC_AUTHORIZE_END, IPC_OIDC_AUTHORIZE_START, IPC_OIDC_HTTP_REQUEST } from '@shared/channels';
import type { ZunoDesktopBridge } from '@shared/desktopRecords';
import { getDesktopIpcBridge, getZunoDesktopBridge } from '@/framework/desktop/desktopBridge';

export type OidcBridge = Pick<ZunoDesktopBridge['oidc'], 'authorizeStart' | 'authorizeEnd' | 'httpRequest'>;

/** The bridge's sign-on group, or the same three requests over the messaging group of a shell that has only that. */
export function getOidcDesktopBridge(): OidcBridge | undefined {
  const ipc = getDesktopIpcBridge();
  return (
    getZunoDesktopBridge()?.oidc ??
    (ipc && {
      authorizeStart: (...flow) => ipc.invoke(IPC_OIDC_AUTHORIZE_START, ...flow),
      authorizeEnd: () => ipc.invoke(IPC_OIDC_AUTHORIZE_END),
      httpRequest: (request) => ipc.invoke(IPC_OIDC_HTTP_REQUEST, request),
    })
  );
}

/** Asks the shell to let the window go to the provider and to bring it back. False when it refuses. */
export async function beginOidcAuthorize(...flow: Parameters<OidcBridge['authorizeStart']>): Promise<boolean> {
  return (await getOidcDesktopBridge()?.authorizeStart(...flow))?.ok === true;
}

export async function endOidcAuthorize(): Promise<void> {
  try {
    await getOidcDesktopBridge()?.authorizeEnd();
  } catch {
    // The shell's watch ends by itself after five minutes.
  }
}
