/*
 * Loads what a skill's dialogs need and then shows the detail, the edit form or the form for a new
 * version. The request decides the first dialog. Once the user moves on from the detail, local
 * state takes over, with the skill that the detail showed. A deletion is asked about over the
 * detail and, when done, closes both.
 */
import { useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { getCategories, getSkill } from '../client/skillApi';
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
  const { action, asset } = request;
  const [dialog, show] = useState<Dialog>();
  // Categories and skill are read side by side, and one failure fails both. For the detail the
  // listed asset will do, since only its id is used.
  const loaded = useBeforeDialog(
    // The list may be older than the last change. The detail reads its skill itself.
    (signal) => Promise.all([getCategories({ signal }), action === 'detail' ? asset : getSkill(asset.id, { signal })]),
    onClose,
  );

  function editFromDetail(shown: Skill) {
    const { canEdit, canUpgrade } = resolveReviewRowState(shown.visibility, shown.listingState, shown.displayStatus);
    // Editing wins where both are allowed; an upgrade is opened only when editing isn't.
    if (canEdit || canUpgrade) show({ kind: canEdit ? 'edit' : 'upgrade', skill: shown });
    else notices.show(t('skillMarket.review.pendingBlocksEdit'), 'warning');
  }

  if (!loaded) return null;
  const [categories, requested] = loaded;
  // Until the user moves on there is no local dialog, and the request with its loaded skill
  // applies.
  const { kind, skill } = dialog ?? { kind: action, skill: requested };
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
  // Reached for "detail" and "delete" alike, so the detail stays mounted under the question and is
  // there again when that is cancelled.
  return (
    <>
      <SkillDetailModal
        skillId={skill.id}
        categories={categories}
        onEdit={editFromDetail}
        onDelete={(shown) => show({ kind: 'delete', skill: shown })}
        onClose={onClose}
      />
      {kind === 'delete' && (
        <DeleteConfirmModal
          skill={skill}
          onDeleted={() => {
            // The notice and the reading of the list come first, then the whole dialog closes, not
            // just the question.
            onDone(t('skillMarket.list.deleted'));
            onClose();
          }}
          onClose={() => show({ kind: 'detail', skill })}
        />
      )}
    </>
  );
}
