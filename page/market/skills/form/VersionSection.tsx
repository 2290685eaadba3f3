/*
 * Lays out the version and changelog inputs of a skill form, with values and setters from the
 * form's view model. Errors, hints and the rules for the changelog come from the caller.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { VersionFields } from '../../parts/VersionFields';
import type { SkillFormVM } from './SkillFormVM';

interface VersionSectionProps {
  vm: SkillFormVM;
  /**
   * Worked out by the caller; this section checks nothing itself.
   */
  versionError?: string;
  /** Shown only while there is no error. */
  versionHint?: string;
  changelogPlaceholder: string;
  /**
   * Passed on to the field as a flag. Nothing in this section refuses an empty changelog.
   */
  isChangelogRequired: boolean;
  /**
   * Leaving it out passes `undefined` on, not `false`.
   */
  isChangelogReadOnly?: boolean;
}

export function VersionSection({
  vm,
  versionError,
  versionHint,
  changelogPlaceholder,
  isChangelogRequired,
  isChangelogReadOnly,
}: VersionSectionProps) {
  const { t } = useI18n();
  return (
    <section className="vz-skill-form__section">
      <h3>{t('skillMarket.form.versionSection')}</h3>
      <VersionFields
        version={{
          label: t('skillMarket.form.versionLabel'),
          placeholder: t('skillMarket.form.versionPlaceholder'),
          value: vm.version,
          error: versionError,
          hint: versionHint,
          onChange: vm.setVersion,
        }}
        changelog={{
          label: t('skillMarket.form.changelogLabel'),
          placeholder: changelogPlaceholder,
          value: vm.changelog,
          required: isChangelogRequired,
          readOnly: isChangelogReadOnly,
          onChange: vm.setChangelog,
        }}
      />
    </section>
  );
}
