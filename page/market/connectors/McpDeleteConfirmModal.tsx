/*
 * Asks before a connector is deleted, by giving the shared dialog its texts and the call that
 * deletes. The parent learns of the outcome through `onDeleted` and `onClose`.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { DeleteDialog } from '../parts/DeleteDialog';
import { deleteMcp } from './connectorApi';

interface McpDeleteConfirmModalProps {
  /**
   * The id goes to the deletion, the name is shown as the question.
   */
  item: { id: string; name: string };
  onDeleted(): void;
  onClose(): void;
}

export function McpDeleteConfirmModal({ item, onDeleted, onClose }: McpDeleteConfirmModalProps) {
  const { t } = useI18n();
  return (
    <DeleteDialog
      texts={{
        title: t('mcp.delete.confirmTitle'),
        question: item.name,
        warning: t('mcp.delete.confirmBody'),
        cancel: t('mcp.delete.cancel'),
        confirm: t('mcp.delete.ok'),
        failed: t('mcp.delete.failed'),
      }}
      onDelete={() => deleteMcp(item.id)}
      onDeleted={onDeleted}
      onClose={onClose}
    />
  );
}
