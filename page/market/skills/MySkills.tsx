/*
 * Shows the user's own skills as a table, with a detail and further dialogs over it. SkillsVM
 * holds the list and its filters, ListingActions takes the publish and withdraw requests, and two
 * local states say which detail and which dialog are open. Rows and the detail only choose a
 * dialog; what a dialog has changed comes back through its callbacks, which refresh the list and,
 * where needed, the detail.
 */
import { Bot, Upload } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getSkill } from '../client/skillApi';
import { ListingActions } from '../parts/ListingActions';
import { MarketPage } from '../parts/MarketPage';
import { MineTable, type MineTableRow } from '../parts/MineTable';
import { ownPluginOf, toOwnRow } from '../parts/ownRows';
import { PageToast } from '../parts/PageToast';
import { PluginIcon } from '../parts/PluginIcon';
import { PublishMenu } from '../parts/PublishMenu';
import { useBeforeDialog } from '../parts/useBeforeDialog';
import { useOwnReviews } from '../parts/useOwnReviews';
import { useSpaceChange } from '../parts/useSpaceChange';
import type { Skill } from '../records/skills';
import { resolveReviewRowState } from '../rules/rowActions';
import { DeleteConfirmModal } from './DeleteConfirmModal';
import { SkillListBody, SkillSearch } from './SkillListBody';
import { SkillsVM } from './SkillsVM';
import { BotPublishModal, EditSkillModal, NewSkillModal, SkillDetailModal } from './skillDialogs';

/** What lies over the detail, which stays open beneath it. */
type Dialog = { kind: 'create' | 'botPublish' } | { kind: 'edit' | 'upgrade' | 'delete'; skill: Skill };

/** The user's own skills. */
export function MySkills() {
  const { t } = useI18n();
  // With mine set, the model reads through getMySkills and starts with the latest skills first.
  const vm = useViewModel(() => new SkillsVM({ mine: true }));
  const reviews = useOwnReviews(vm.list.items);
  // The initializer runs for the first render only, so the actions below and the dialogs talk to
  // the same toast.
  const [notices] = useState(() => new PageToast());
  // The bare vm.refresh can be handed over because it is an arrow field and keeps its this.
  const actions = useViewModel(() => new ListingActions({ reload: vm.refresh, notices }));
  // The revision goes to the detail as refreshKey, which is how a change shows there although the
  // id stays the same.
  const [detail, setDetail] = useState<{ id: string; revision: number }>();
  const [dialog, setDialog] = useState<Dialog>();
  // Both states point to skills of the space that was left, so neither may stay open.
  useSpaceChange(() => {
    setDetail(undefined);
    setDialog(undefined);
  });

  const closeDialog = () => setDialog(undefined);
  const openDetail = (skill: Skill) => setDetail({ id: skill.id, revision: 0 });
  const askToDelete = (skill: Skill) => setDialog({ kind: 'delete', skill });
  const showStored = () => {
    vm.refresh();
    // The update works on the current state, since a save can end renders later. An open detail
    // with revision 0 gets 1; a closed one stays undefined and isn't reopened.
    setDetail((shown) => shown && { ...shown, revision: shown.revision + 1 });
  };

  function editFromDetail(skill: Skill) {
    // Editing wins when both are allowed, upgrading comes next, and a skill that permits neither
    // gets a warning instead of a dialog.
    const { canEdit, canUpgrade } = resolveReviewRowState(skill.visibility, skill.listingState, skill.displayStatus);
    if (canEdit || canUpgrade) setDialog({ kind: canEdit ? 'edit' : 'upgrade', skill });
    else notices.show(t('skillMarket.review.pendingBlocksEdit'), 'warning');
  }

  function toRow(skill: Skill): MineTableRow {
    const { id, name, version } = skill;
    // An empty display name falls back to the name as well. The category stays undefined until the
    // categories have been read, or when none has this id.
    const plugin = {
      ...ownPluginOf(skill),
      type: 'skill' as const,
      trackItemType: 'skill',
      icon: <PluginIcon icon={skill.iconUrl} name={name} size={32} />,
      name: skill.displayName || name,
      spokenName: name,
      description: skill.description,
      category: vm.categories.find((category) => category.id === skill.categoryId)?.name,
      downloads: skill.downloadCount,
    };
    // The row joins three sources: the skill, the state of its review, if the map has one for this
    // id, and whether an action on it is running.
    return toOwnRow(
      plugin,
      reviews.stateByPlugin.get(id),
      {
        onOpen: () => openDetail(skill),
        onDelete: () => askToDelete(skill),
        onEdit: () => setDialog({ kind: 'edit', skill }),
        onUpgrade: () => setDialog({ kind: 'upgrade', skill }),
        // The version is the one in the list at this render. Nothing here waits for the promise.
        onPublish: () => void actions.publish(id, version),
        onCancelReview: (reviewId) => void actions.withdraw(id, reviewId),
      },
      actions.isBusy(id),
    );
  }

  // Creating and upgrading share NewSkillModal and differ in reviewSkill, which is undefined for a
  // new skill. As there is one dialog state, choosing a dialog replaces the one before, while the
  // detail has its own state and stays.
  return (
    <MarketPage
      head={
        <>
          <SkillSearch vm={vm} />
          <PublishMenu
            label={t('skillMarket.list.publishSkill')}
            testid="skill-publish-entry"
            methods={[
              {
                title: t('skillMarket.publishMenu.botTitle'),
                hint: t('skillMarket.publishMenu.botHint'),
                icon: <Bot />,
                testid: 'skill-publish-method-bot',
                onChoose: () => setDialog({ kind: 'botPublish' }),
              },
              {
                title: t('skillMarket.publishMenu.manualTitle'),
                hint: t('skillMarket.publishMenu.manualHint'),
                icon: <Upload />,
                testid: 'skill-publish-method-manual',
                onChoose() {
                  Zoz.shared.track('market_manual_publish_dialog_opened', { market_type: 'skill' });
                  setDialog({ kind: 'create' });
                },
              },
            ]}
          />
        </>
      }
    >
      <SkillListBody vm={vm}>
        <MineTable rows={vm.list.items.map(toRow)} />
      </SkillListBody>

      {detail && (
        <SkillDetailModal
          skillId={detail.id}
          refreshKey={detail.revision}
          categories={vm.categories}
          onEdit={editFromDetail}
          onDelete={askToDelete}
          onClose={() => setDetail(undefined)}
        />
      )}
      {(dialog?.kind === 'create' || dialog?.kind === 'upgrade') && (
        <NewSkillModal
          categories={vm.categories}
          reviewSkill={dialog.kind === 'upgrade' ? dialog.skill : undefined}
          onStored={vm.refresh}
          onCreated={(message) => {
            // An upgrade may have been started from the open detail, so that is renewed too,
            // whereas onStored refreshes just the list.
            notices.show(message);
            showStored();
          }}
          onClose={closeDialog}
        />
      )}
      {dialog?.kind === 'edit' && (
        <EditStoredSkill
          key={dialog.skill.id}
          skill={dialog.skill}
          categories={vm.categories}
          onStored={showStored}
          onUpdated={() => {
            notices.show(t('skillMarket.list.saved'));
            showStored();
          }}
          onPublished={notices.show}
          onClose={closeDialog}
        />
      )}
      {dialog?.kind === 'delete' && (
        <DeleteConfirmModal
          skill={dialog.skill}
          onDeleted={() => {
            notices.show(t('skillMarket.list.deleted'));
            vm.refresh();
            // Only the detail of the deleted skill closes; one that shows another skill stays
            // open.
            setDetail((shown) => (shown?.id === dialog.skill.id ? undefined : shown));
          }}
          onClose={closeDialog}
        />
      )}
      {dialog?.kind === 'botPublish' && <BotPublishModal onClose={closeDialog} />}
    </MarketPage>
  );
}

/** The list may be older than the last change. */
function EditStoredSkill({ skill, ...props }: ComponentProps<typeof EditSkillModal>) {
  // The listed skill serves for its id alone. Until the stored one has been read, nothing is
  // rendered, so the form can't start from old values.
  const stored = useBeforeDialog((signal) => getSkill(skill.id, { signal }), props.onClose);
  // The skill was taken out of props above, so spreading them can't put the listed one back over
  // the stored one.
  return stored && <EditSkillModal skill={stored} {...props} />;
}
