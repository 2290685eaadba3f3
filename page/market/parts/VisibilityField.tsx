import { RadioGroup } from '@/framework/controls/RadioGroup';
import { useI18n } from '@/framework/text/I18nProvider';

/** Whom the owner may show a plugin to. The platform alone publishes for everyone. */
export type ChosenVisibility = 'private' | 'space';

interface VisibilityFieldProps {
  /** Nothing is chosen while the stored visibility is neither of the two. */
  value: ChosenVisibility | undefined;
  onChange(value: ChosenVisibility): void;
  disabled?: boolean;
}

export function VisibilityField({ value, onChange, disabled }: VisibilityFieldProps) {
  const { t } = useI18n();
  return (
    <RadioGroup
      cards
      ariaLabel={t('skillMarket.plugin.columnVisibility')}
      options={[
        {
          value: 'private',
          label: t('skillMarket.plugin.visibilityPrivate'),
          note: t('skillMarket.plugin.visibilityPrivateHint'),
        },
        {
          value: 'space',
          label: t('skillMarket.plugin.visibilitySpace'),
          note: t('skillMarket.plugin.visibilitySpaceHint'),
        },
      ]}
      value={value}
      onChange={onChange}
      disabled={disabled}
    />
  );
}
