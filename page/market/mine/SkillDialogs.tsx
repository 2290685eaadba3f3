import { useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { getCategories } from '../client/skillApi';
import { useBeforeDialog } from '../parts/useBeforeDialog';
import type { Skill } from '../records/skills';
import { resolveReviewRowState } from '../rules/rowActions';
import { DeleteConfirmModal } from '../skills/DeleteConfirmModal';
import { EditSkillModal, NewSkillModal, SkillDetailModal } from '../skills/skillDialogs';
import type { AssetDialogsProps, AssetRequest } from './AssetDialogs';

interface Dialog {
  /** The question before a deletion lies over the detail. */
  kind: AssetRequest['action'] | 'delete';
  skill: Skill;
}

export function SkillDialogs({ request, notices, onStored, onDone, onClose }: AssetDialogsProps) {
  const { t } = useI18n();
  const [{ kind, skill }, show] = useState<Dialog>({ kind: request.action, skill: request.asset });
  const categories = useBeforeDialog((signal) => getCategories({ signal }), { notices, onClose });

  function editFromDetail(loaded: Skill) {
    const { canEdit, canUpgrade } = resolveReviewRowState(loaded.visibility, loaded.listingState, loaded.displayStatus);
    if (canEdit || canUpgrade) show({ kind: canEdit ? 'edit' : 'upgrade', skill: loaded });
    else notices.show(t('skillMarket.review.pendingBlocksEdit'), 'warning');
  }

  if (!categories) return null;
  if (kind === 'edit') {
    return (
      <EditSkillModal
        skill={skill}
        categories={categories}
        onStored={onStored}
        onUpdated={() => onDone(t('skillMarket.list.saved'))}
        // The list has just been read again.
        onPublished={notices.show}
        onClose={onClose}
      />
    );
  }
  if (kind === 'upgrade') {
    return (
      <NewSkillModal
        reviewSkill={skill}
        categories={categories}
        onStored={onStored}
        onCreated={onDone}
        onClose={onClose}
      />
    );
  }
  return (
    <>
      <SkillDetailModal
        skillId={skill.id}
        categories={categories}
        onEdit={editFromDetail}
        onDelete={(loaded) => show({ kind: 'delete', skill: loaded })}
        onClose={onClose}
      />
      {kind === 'delete' && (
        <DeleteConfirmModal
          skill={skill}
          onDeleted={() => {
            onDone(t('skillMarket.list.deleted'));
            onClose();
          }}
          onClose={() => show({ kind: 'detail', skill })}
        />
      )}
    </>
  );
}
