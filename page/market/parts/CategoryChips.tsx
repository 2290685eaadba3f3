/*
 * Draws categories as chips and repeats those after the first in a menu. Every chip is rendered at
 * any width, and class names mark which ones and which menu entries belong to which width, so
 * nothing is measured here. Chips and menu entries go through the same choice, which closes the
 * menu and reports the id. The active category belongs to the caller; only the menu's open state
 * is kept here.
 */
import { Check, ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { Chip } from '@/framework/controls/Chip';
import { classNames } from '@/framework/controls/classNames';
import { MenuItem } from '@/framework/controls/Menu';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { useI18n } from '@/framework/text/I18nProvider';
import './CategoryChips.css';

export interface CategoryChip {
  id: string;
  name: string;
  /**
   * Without a number the chip shows none, but a 0 is shown. Menu entries leave the count out.
   */
  count?: number;
}

/** So many chips stay beside the menu in a window of middling width. */
const MEDIUM_VISIBLE_LIMIT = 4;

interface CategoryChipsProps {
  ariaLabel: string;
  /** In their order, the one for all first. */
  categories: readonly CategoryChip[];
  /**
   * Compared with each id; if it matches none, no chip is pressed.
   */
  activeId: string;
  /** Also called for the active one. */
  onChange(id: string): void;
}

/** A market's categories. What doesn't fit the window's width lies behind "More". */
export function CategoryChips({ ariaLabel, categories, activeId, onChange }: CategoryChipsProps) {
  const { t } = useI18n();
  const more = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  // With seven categories, the last three are always in the menu, and the second to fourth are
  // added as entries for narrow windows only. The first is in neither list, as its chip bears no
  // width mark.
  const overflow = categories.slice(MEDIUM_VISIBLE_LIMIT);
  const narrowExtras = categories.slice(1, MEDIUM_VISIBLE_LIMIT);

  function choose(id: string) {
    setOpen(false);
    onChange(id);
  }

  // Entries act as radio items, since one category is active at a time, and a check marks it.
  const item = ({ id, name }: CategoryChip, narrowOnly: boolean) => (
    <MenuItem
      key={id}
      role="menuitemradio"
      aria-checked={id === activeId}
      className={classNames(narrowOnly && 'vz-categories__narrow-only')}
      trailing={id === activeId && <Check />}
      onClick={() => choose(id)}
    >
      {name}
    </MenuItem>
  );
  // From the fifth on, a chip is marked for the widest windows unless it is active, so that the
  // chosen category can keep its chip. With two to four categories nothing overflows and the menu
  // button itself is for narrow windows only; with one there is no menu.
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no set of form fields
    <div role="group" aria-label={ariaLabel} className="vz-categories">
      {categories.map(({ id, name, count }, index) => (
        <Chip
          key={id}
          pressed={id === activeId}
          title={name}
          className={classNames(
            index > 0 && 'vz-categories__wide',
            index >= MEDIUM_VISIBLE_LIMIT && id !== activeId && 'vz-categories__widest',
          )}
          onClick={() => choose(id)}
        >
          <span className="vz-categories__name">{name}</span>
          {count !== undefined && <span className="vz-categories__count">{count}</span>}
        </Chip>
      ))}
      {categories.length > 1 && (
        <>
          <Chip
            ref={more}
            className={classNames('vz-categories__more', overflow.length === 0 && 'vz-categories__narrow-only')}
            aria-haspopup="menu"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
          >
            {t('skillMarket.common.more')}
            <ChevronDown size={14} aria-hidden />
          </Chip>
          <NavFlyout
            open={open}
            onOpenChange={setOpen}
            triggerRef={more}
            placement="bottom-end"
            role="menu"
            ariaLabel={ariaLabel}
          >
            {overflow.map((category) => item(category, false))}
            {narrowExtras.map((category) => item(category, true))}
          </NavFlyout>
        </>
      )}
    </div>
  );
}
