import { copyWithToast } from '@/framework/clipboard/copyWithToast';
import { Tooltip } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ContactValue } from './contactInfo';
import './ContactText.css';

interface ContactTextProps {
  contact: ContactValue;
  /** Makes the text that is shown; the whole value is copied all the same. */
  shorten?: (value: string) => string;
  /** For one that takes the place of the button that asked for it. */
  autoFocus?: boolean;
}

/** A phone number or an e-mail address, which a click copies. */
export function ContactText({ contact, shorten, autoFocus }: ContactTextProps) {
  const { t } = useI18n();
  if (contact.kind === 'empty') return t('base.profileContact.notAdded');
  const { value } = contact;

  const copy = () => copyWithToast(value, 'base.promptForward.copied', 'base.module.contextMenus.copyFailed');

  return (
    <Tooltip content={t('base.module.contextMenus.copy')}>
      {/* biome-ignore lint/a11y/noAutofocus: the focus would fall out of the dialog */}
      <button type="button" className="vz-contact-text" autoFocus={autoFocus} onClick={() => void copy()}>
        {shorten?.(value) ?? value}
      </button>
    </Tooltip>
  );
}
