import { Ellipsis } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { MenuButton } from '@/framework/controls/MenuButton';
import { useI18n } from '@/framework/text/I18nProvider';

/** The column's button for the lists beside the directory, which features register as contacts headers. */
export function ContactsHeaders() {
  const { t } = useI18n();
  return (
    <MenuButton icon={<Ellipsis />} label={t('contacts.page.more')}>
      {ZERuv.endpoints.contactsHeaders()}
    </MenuButton>
  );
}
