/*
 * Shows a connector's icon inside a button that opens a file chooser, with a second button for
 * removal while there is a picture. It keeps no picture itself: the file goes out through
 * `onPick`, and what shows comes back in through `address`.
 */
import { ImagePlus } from 'lucide-react';
import { useRef } from 'react';
import { FileChooser } from '@/framework/controls/FileChooser';
import { VZButton } from '@/framework/controls/VZButton';
import { Picture } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import { isImageIcon } from '../../parts/PluginIcon';
import './IconPicker.css';

interface IconPickerProps {
  /** The address of what shows. A connector's icon can also be a short text, which isn't shown here. */
  address: string;
  onPick(file: File): void;
  onRemove(): void;
}

export function IconPicker({ address, onPick, onRemove }: IconPickerProps) {
  const { t } = useI18n();
  const chooser = useRef<HTMLInputElement>(null);
  // A picture that was picked but not stored yet has an object URL, which begins with `blob:`. A
  // short text or an empty address fails both tests, so the empty state shows and there is nothing
  // to remove.
  const isPicture = isImageIcon(address) || address.startsWith('blob:');
  return (
    <div className="vz-icon-picker">
      <button type="button" className="vz-icon-picker__area" onClick={() => chooser.current?.click()}>
        <span className="vz-visually-hidden">{t('mcp.create.icon')}</span>
        {isPicture ? (
          <Picture src={address} alt="" vectors />
        ) : (
          <>
            <ImagePlus size={20} aria-hidden />
            {t('mcp.create.iconEmpty')}
          </>
        )}
        <span className="vz-icon-picker__deed">{t(isPicture ? 'mcp.create.iconChange' : 'mcp.create.iconUpload')}</span>
      </button>
      {isPicture && (
        <VZButton size="sm" variant="ghost" onClick={onRemove}>
          {t('mcp.create.iconRemove')}
        </VZButton>
      )}
      <FileChooser ref={chooser} accept="image/*" onChoose={onPick} />
    </div>
  );
}
