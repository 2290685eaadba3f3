/*
 * Draws a small spinner with the loading text, for the list and the scopes.
 */
import { Spinner } from '@/framework/controls/Spinner';
import { useI18n } from '@/framework/text/I18nProvider';

export function PersonaLoading() {
  const { t } = useI18n();
  return (
    <p className="vz-persona__loading">
      <Spinner size="sm" />
      {t('base.persona.loading')}
    </p>
  );
}
