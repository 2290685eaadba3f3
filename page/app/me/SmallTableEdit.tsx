/*
 * Draws a list of pictured rows with an add entry below them. It keeps no state: the minus button
 * of a row calls that item's own onAction, the last entry calls onAdd, and the list changes when
 * the parent passes other items.
 */
import { CircleMinus, CirclePlus } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { MenuItem } from '@/framework/controls/Menu';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import './SmallTableEdit.css';

interface SmallTableItem {
  /**
   * Serves as the React key of the row, so it must be unique within items.
   */
  id: string;
  /** The address of a picture. */
  icon: string;
  name: string;
  /** Whether the item can be removed. */
  showAction?: boolean;
  /**
   * May be missing even when showAction is set; the button then shows, and a click does nothing.
   */
  onAction?: () => void;
}

interface SmallTableEditProps {
  items: readonly SmallTableItem[];
  onAdd(): void;
  /**
   * An empty string counts as missing, and the common text for adding is used.
   */
  addTitle?: string;
}

/** A compact list to which the user adds items and from which they remove them. */
export function SmallTableEdit({ items, onAdd, addTitle }: SmallTableEditProps) {
  const { t } = useI18n();
  return (
    <div className="vz-small-table">
      {items.map(({ id, icon, name, showAction, onAction }) => (
        <div key={id} className="vz-small-table__item">
          <VZAvatar src={icon} size={24} />
          <span className="vz-small-table__name">{name}</span>
          {showAction && (
            <IconButton
              size="sm"
              icon={<CircleMinus />}
              label={t('base.common.remove', { values: { name } })}
              onClick={() => onAction?.()}
            />
          )}
        </div>
      ))}
      <MenuItem role="button" icon={<CirclePlus />} onClick={() => onAdd()}>
        {addTitle || t('base.common.add')}
      </MenuItem>
    </div>
  );
}
