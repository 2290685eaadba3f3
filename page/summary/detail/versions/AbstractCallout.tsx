import { useI18n } from '@/framework/text/I18nProvider';

/** The result in a few words. */
export function AbstractCallout({ abstract }: { abstract: string | undefined }) {
  const { t } = useI18n();
  if (!abstract?.trim()) return null;
  return (
    <div className="vz-summary-abstract">
      <span aria-hidden>✦</span>
      <b>{t('summary.detail.abstractTitle')}</b>
      <p>{abstract}</p>
    </div>
  );
}
