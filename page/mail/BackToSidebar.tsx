import { ArrowLeft } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';
import './BackToSidebar.css';

/** Shows only in a narrow window, where a page of the mail menu covers the sidebar and the navigation rail. */
export function BackToSidebar() {
  const { t } = useI18n();
  return (
    <IconButton
      className="vz-mail-back"
      icon={<ArrowLeft />}
      label={t('mail.actions.back')}
      onClick={() => ZERuv.routeRight.popToRoot()}
    />
  );
}
