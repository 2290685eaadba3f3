/*
 * Wraps four dialogs in `lateDialog` with dynamic imports, which keeps their modules out of the
 * lists' static imports; each `then` picks the named component from its module.
 */
import { lateDialog } from '@/framework/late/lateDialog';

// The lists do without what these bring.

export const McpDetailModal = lateDialog(() => import('../detail/McpDetailModal').then((code) => code.McpDetailModal));
export const McpCreateModal = lateDialog(() => import('../form/McpCreateModal').then((code) => code.McpCreateModal));
export const McpConnectModal = lateDialog(() =>
  import('../../prompts/McpConnectModal').then((code) => code.McpConnectModal),
);
export const McpBotPublishModal = lateDialog(() =>
  import('../../prompts/McpBotPublishModal').then((code) => code.McpBotPublishModal),
);
