/*
 * Lets a user send a new package, version and changelog for a skill that is already listed. The
 * view model holds the input and the upload, while the dialog frame decides between closing at
 * once and asking first. When it asks, the warning replaces the form and the question replaces the
 * buttons; staying brings both back. A successful submission hands over its notice and then closes
 * the dialog.
 */
import { TriangleAlert } from 'lucide-react';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { PluginIcon } from '../../parts/PluginIcon';
import type { Skill } from '../../records/skills';
import type { NewSkillModalProps } from './NewSkillModal';
import { NewVersionVM } from './NewVersionVM';
import { PackageZone } from './PackageZone';
import { SkillFormDialog } from './SkillFormDialog';
import { VersionSection } from './VersionSection';

interface NewVersionDialogProps extends Pick<NewSkillModalProps, 'onCreated' | 'onClose'> {
  skill: Skill;
}

/** Submits a new package of a listed skill for review. */
export function NewVersionDialog({ skill, onCreated, onClose }: NewVersionDialogProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new NewVersionVM(skill));
  const { upload, leaving } = vm;
  const { isBusy } = upload;
  const version = { values: { version: skill.version } };

  async function submit() {
    const { notice } = await vm.submit();
    // Without a notice the input wasn't ready or the request failed, so the dialog stays open with
    // what was typed.
    if (notice === undefined) return;
    onCreated(notice);
    // The frame's cancel handler can close the dialog during a save, because a running save
    // doesn't count as a change. The notice is given either way, but a dialog that has gone must
    // not be closed again.
    if (vm.isOpen) onClose();
  }

  const form = (
    <>
      <div className="vz-skill-form__identity">
        <PluginIcon icon={skill.iconUrl} name={skill.name} size={32} />
        <div>
          <b>{skill.displayName || skill.name}</b>
          <p>{t('skillMarket.review.upgradeSkillHint', version)}</p>
        </div>
      </div>
      <PackageZone
        upload={upload}
        texts={{
          title: t('skillMarket.review.newPackageTitle'),
          hint: t('skillMarket.review.newPackageHint'),
          parsed: t('skillMarket.upload.newVersionParsedWithName', { values: { name: upload.parsedName } }),
          select: t('skillMarket.upload.selectNewFileAriaLabel'),
        }}
      />
      <Notice>{t('skillMarket.review.upgradeNotice', version)}</Notice>
      <VersionSection
        vm={vm}
        versionError={vm.versionError}
        changelogPlaceholder={t('skillMarket.review.changelogPlaceholder')}
        isChangelogRequired
      />
    </>
  );
  // Swapping the form for this loses no input, because the version, the changelog and the package
  // live in the view model. An upload goes on while the question is shown.
  const warning = (
    <p className="vz-inline-confirm__text">
      <TriangleAlert size={16} aria-hidden />
      {t(isBusy ? 'skillMarket.confirm.busyMessage' : 'skillMarket.confirm.upgradeUnsavedMessage')}
    </p>
  );
  return (
    <SkillFormDialog
      vm={vm}
      title={t(leaving ? 'skillMarket.confirm.leaveUpgradeTitle' : 'skillMarket.plugin.actionUpgrade')}
      buttons={
        <VZButton variant="primary" loading={vm.isSaving} disabled={!vm.maySubmit} onClick={() => void submit()}>
          {t('skillMarket.plugin.actionUpgrade')}
        </VZButton>
      }
      question={
        <>
          <VZButton autoFocus onClick={vm.stay}>
            {t(isBusy ? 'skillMarket.confirm.keepUploading' : 'skillMarket.confirm.keepEditing')}
          </VZButton>
          <VZButton variant="danger" onClick={onClose}>
            {t('skillMarket.confirm.leave')}
          </VZButton>
        </>
      }
      onClose={onClose}
    >
      {leaving ? warning : form}
    </SkillFormDialog>
  );
}
