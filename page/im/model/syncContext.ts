import { ZERuv } from '@/framework/app/ZERuv';

/** As much of the application as decides whose answer a request brings. */
export interface SyncContextSource {
  readonly shared: { readonly currentSpaceId: string; readonly spaceRevision: number };
  readonly loginInfo: { readonly uid: string; readonly token?: string; readonly sessionRevision: number };
  readonly apiClient: { readonly config: { readonly apiURL: string; readonly originRevision: number } };
}

/**
 * Call it before asynchronous work, and ask the answer after each step whether account, space and service are
 * still the same. The revisions catch a switch away and back.
 */
export function captureCurrentImConversationSyncContext(app: SyncContextSource = ZERuv): () => boolean {
  const captured = contextOf(app);
  return () => contextOf(app).every((value, index) => value === captured[index]);
}

function contextOf({ shared, loginInfo, apiClient: { config } }: SyncContextSource): unknown[] {
  return [
    ...[shared, shared.currentSpaceId, shared.spaceRevision],
    ...[loginInfo, loginInfo.uid, loginInfo.token, loginInfo.sessionRevision],
    ...[config, config.apiURL, config.originRevision],
  ];
}
