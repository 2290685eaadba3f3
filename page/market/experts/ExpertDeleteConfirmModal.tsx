/*
 * Asks for confirmation before an expert or a squad is deleted, by filling the shared delete
 * dialog with texts and callbacks for one item. The item's name stands where the question goes.
 * The request is handed over as a function, so rendering this deletes nothing; deleteExpert runs
 * only when the dialog calls it.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { DeleteDialog } from '../parts/DeleteDialog';
import { deleteExpert } from './expertApi';
import type { ExpertRef } from './records';

interface ExpertDeleteConfirmModalProps {
  item: ExpertRef;
  onDeleted(): void;
  onClose(): void;
}

export function ExpertDeleteConfirmModal({ item, onDeleted, onClose }: ExpertDeleteConfirmModalProps) {
  const { t } = useI18n();
  return (
    <DeleteDialog
      texts={{
        title: t('mcp.expert.deleteConfirmTitle'),
        question: item.name,
        warning: t('mcp.expert.deleteConfirmBody'),
        cancel: t('mcp.expert.deleteCancel'),
        confirm: t('mcp.expert.deleteOk'),
        failed: t('mcp.expert.loadError'),
      }}
      onDelete={() => deleteExpert(item.id)}
      onDeleted={onDeleted}
      onClose={onClose}
    />
  );
}
