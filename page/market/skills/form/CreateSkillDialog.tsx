/*
 * Offers the form that makes a skill of an uploaded package. At first it shows only the package
 * zone; the version, audience and basic fields follow once the view model has a package. The
 * fields write to the view model and its draft, and both the save buttons and the bar that asks
 * before leaving go through the same save function. That function turns the outcome into calls to
 * the parent.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CreateSkillVM } from './CreateSkillVM';
import { Audience, BasicInfo } from './DraftFields';
import { LeaveBar } from './LeaveBar';
import type { NewSkillModalProps } from './NewSkillModal';
import { PackageZone } from './PackageZone';
import { SaveButtons, SkillFormDialog } from './SkillFormDialog';
import { VersionSection } from './VersionSection';

export function CreateSkillDialog({
  categories,
  onStored,
  onCreated,
  onClose,
}: Omit<NewSkillModalProps, 'reviewSkill'>) {
  const { t } = useI18n();
  const vm = useViewModel(() => new CreateSkillVM());
  const { draft, upload } = vm;

  async function save(publishes: boolean) {
    const { notice, stored } = await vm.save(publishes);
    // A notice means that all went through. It is handed on even if the dialog was closed
    // meanwhile, and only the closing depends on isOpen. A stored skill without a notice means
    // that the publication failed: the parent hears of the skill and the form stays for another
    // try. With neither, as when the save was refused, nothing happens, so leaving by way of
    // saving succeeds only if the save does.
    if (notice !== undefined) onCreated(notice);
    else if (stored) onStored();
    if (notice !== undefined && vm.isOpen) onClose();
  }

  return (
    <SkillFormDialog
      vm={vm}
      title={t('skillMarket.form.createTitle')}
      buttons={<SaveButtons vm={vm} onSave={(publishes) => void save(publishes)} />}
      question={
        <LeaveBar
          vm={vm}
          // As it was when it was asked, so that no button moves under the pointer.
          isBusy={vm.leaving === 'busy'}
          saveLabel={t('skillMarket.confirm.saveDraftAndLeave')}
          onSave={() => void save(false)}
          onLeave={onClose}
        />
      }
      onClose={onClose}
    >
      <PackageZone
        upload={upload}
        texts={{
          title: t('skillMarket.upload.dropzoneTitle'),
          hint: t('skillMarket.upload.parseAutofillHint'),
          parsed: t('skillMarket.upload.parsedWithName', { values: { name: upload.parsedName } }),
          select: t('skillMarket.upload.selectFileAriaLabel'),
        }}
      />
      {vm.hasPackage && (
        <>
          <VersionSection
            vm={vm}
            versionError={vm.versionError}
            changelogPlaceholder={t('skillMarket.review.changelogPlaceholder')}
            isChangelogRequired={draft.visibility === 'space'}
          />
          <Audience draft={draft} />
          <BasicInfo draft={draft} skillName={upload.parsedName} categories={categories} />
        </>
      )}
    </SkillFormDialog>
  );
}
