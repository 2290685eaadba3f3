/*
 * Hands a shared delete dialog the texts and the request for one skill, and passes the caller's
 * callbacks through, so it keeps no state of its own.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { deleteSkill } from '../client/skillApi';
import { DeleteDialog } from '../parts/DeleteDialog';
import type { Skill } from '../records/skills';

interface DeleteConfirmModalProps {
  skill: Skill;
  onDeleted(): void;
  onClose(): void;
}

export function DeleteConfirmModal({ skill, onDeleted, onClose }: DeleteConfirmModalProps) {
  const { t } = useI18n();
  // The question uses skill.name, not the display name that heads the row in MySkills.
  return (
    <DeleteDialog
      texts={{
        title: t('skillMarket.delete.title'),
        question: t('skillMarket.delete.confirmMessage', { values: { name: skill.name } }),
        warning: t('skillMarket.delete.warning'),
        cancel: t('skillMarket.common.cancel'),
        confirm: t('skillMarket.common.delete'),
        failed: t('skillMarket.delete.failed'),
      }}
      onDelete={() => deleteSkill(skill.id)}
      onDeleted={onDeleted}
      onClose={onClose}
    />
  );
}
