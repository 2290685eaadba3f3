/*
 * Joins a submission's version and changelog, which a view model holds, to `VersionFields`. It
 * adds translated labels and length limits and makes the changelog required, but keeps no state
 * itself.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { VersionFields } from './VersionFields';

const MAX_VERSION = 32;
const MAX_CHANGELOG = 1000;

interface SubmissionFieldsProps {
  /** What a submission is called, and what is new in it. */
  vm: {
    readonly version: string;
    readonly versionError: string | undefined;
    readonly changelog: string;
    /**
     * Both setters are handed on below as bare references, without `vm` before them, so an
     * implementation that uses `this` must be bound.
     */
    setVersion(text: string): void;
    setChangelog(text: string): void;
  };
  disabled?: boolean;
}

/** The fields of everything that goes to review. */
export function SubmissionFields({ vm, disabled }: SubmissionFieldsProps) {
  const { t } = useI18n();
  return (
    <VersionFields
      disabled={disabled}
      version={{
        label: t('skillMarket.review.fieldVersion'),
        value: vm.version,
        error: vm.versionError,
        maxLength: MAX_VERSION,
        onChange: vm.setVersion,
      }}
      changelog={{
        label: t('skillMarket.review.fieldChangelog'),
        placeholder: t('skillMarket.review.changelogPlaceholder'),
        value: vm.changelog,
        required: true,
        maxLength: MAX_CHANGELOG,
        onChange: vm.setChangelog,
      }}
    />
  );
}
