/*
 * Offers the form that changes an existing skill, with its fields open from the start and a new
 * package as an option. The view model decides what may be saved and which hints show; this
 * component hands its answers to the shared form sections. Both the buttons and the bar that asks
 * before leaving use one save function, which sorts the outcome into the calls to the parent.
 */
import { Package } from 'lucide-react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Skill, SkillCategory } from '../../records/skills';
import { Audience, BasicInfo } from './DraftFields';
import { EditSkillVM } from './EditSkillVM';
import { LeaveBar } from './LeaveBar';
import { ChooseButton, UploadProgress } from './PackageZone';
import { SaveButtons, SkillFormDialog } from './SkillFormDialog';
import { VersionSection } from './VersionSection';

interface EditSkillModalProps {
  skill: Skill;
  categories: readonly SkillCategory[];
  /** Something was saved, though the dialog stays open: the publication failed. */
  onStored(): void;
  /** Both may come after the dialog was closed. */
  onUpdated(skill: Skill): void;
  onPublished(notice: string): void;
  onClose(): void;
}

/** Changes one of the user's own skills. Mount it for one opening. */
export function EditSkillModal({ skill, categories, onStored, onUpdated, onPublished, onClose }: EditSkillModalProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new EditSkillVM(skill));
  const { draft, upload } = vm;
  // After a failed upload the button asks for another file instead of offering to replace the
  // package. The form can't be saved in that state, so a new choice is the way on.
  const isFailed = upload.stage === 'failed';

  async function save(publishes: boolean) {
    const { notice, stored } = await vm.save(publishes);
    // No notice means that the work wasn't finished, so the dialog stays open. If a skill was
    // stored all the same, the parent is told to take note of it; a refused save changes nothing.
    if (notice === undefined) {
      if (stored) onStored();
      return;
    }
    // The parent gets the new record before the notice of its publication. A plain save calls
    // onUpdated alone and its notice goes no further; saving with publication calls onUpdated and
    // then onPublished. Closing comes last, and only if the user hasn't closed the dialog already.
    if (stored) onUpdated(stored);
    if (publishes) onPublished(notice);
    if (vm.isOpen) onClose();
  }

  return (
    <SkillFormDialog
      vm={vm}
      title={t('skillMarket.form.editTitle', { values: { name: skill.name } })}
      buttons={<SaveButtons vm={vm} onSave={(publishes) => void save(publishes)} />}
      question={
        <LeaveBar
          vm={vm}
          isBusy={upload.isBusy}
          saveLabel={t('skillMarket.confirm.saveAndLeave')}
          onSave={() => void save(false)}
          onLeave={onClose}
        />
      }
      onClose={onClose}
    >
      <div className="vz-package-zone">
        <Package aria-hidden />
        <div>
          <p>{t('skillMarket.upload.skillName')}</p>
          <b title={skill.name}>{skill.name}</b>
        </div>
        <ChooseButton
          upload={upload}
          label={t('skillMarket.upload.selectNewFileAriaLabel')}
          spoken={isFailed ? undefined : t('skillMarket.upload.reupload')}
        >
          {t(isFailed ? 'skillMarket.upload.reselect' : 'skillMarket.upload.reuploadShort')}
        </ChooseButton>
      </div>
      <UploadProgress upload={upload} />
      <VersionSection
        vm={vm}
        versionError={vm.versionError}
        versionHint={vm.isVersionTooFree ? t('skillMarket.plugin.versionLegacyBlocksPublish') : undefined}
        changelogPlaceholder={t('skillMarket.form.changelogPlaceholder')}
        isChangelogRequired={vm.needsChangelog}
        isChangelogReadOnly={!vm.needsChangelog}
      />
      <Audience draft={draft} unlists={vm.unlists} />
      <BasicInfo draft={draft} skillName={skill.name} categories={categories} />
    </SkillFormDialog>
  );
}
