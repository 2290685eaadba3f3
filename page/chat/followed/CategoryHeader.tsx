/*
 * Provides the two forms of a category's heading: a fold button with its drag handle, marks and
 * menu button, and a field for changing the name. Neither changes the category itself; they report
 * to the caller through callbacks. The rename form can be left by Enter, its buttons, Escape or a
 * loss of focus, and a shared flag keeps a blur from starting a second save while one is running
 * or the form is closing.
 */
import { Check, ChevronDown, Ellipsis, X } from 'lucide-react';
import { type MouseEvent, type Ref, useRef } from 'react';
import { classNames } from '@/framework/controls/classNames';
import type { MenuOpeningEvent } from '@/framework/controls/contextMenu/ContextMenus';
import { openMenuByKey } from '@/framework/controls/contextMenu/menuKeys';
import { IconButton } from '@/framework/controls/IconButton';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { VZInput } from '@/framework/controls/VZInput';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import { UnreadBadge } from '../list/rowMarks';
import { DragHandle, type Grip } from './dragging';
import { conversationsIn, type Section } from './sections';

interface HeaderProps {
  /**
   * Reaches the fold button, so that the caller can focus it after renaming.
   */
  ref: Ref<HTMLButtonElement>;
  section: Section;
  hasMenuOpen: boolean;
  grip: Grip;
  onToggle(): void;
  onMenu(event: MenuOpeningEvent): void;
}

/** While its section is folded, it tells how many rows there are and what is unread in them. */
export function CategoryHeader({ ref, section, hasMenuOpen, grip, onToggle, onMenu }: HeaderProps) {
  const { t } = useI18n();
  const { folded } = section;
  const rows = conversationsIn(section).length;
  // An empty section says so whether folded or not. With 3 rows it shows "(3)" while folded and
  // nothing while open.
  const size = rows === 0 ? t('base.categoryHeader.empty') : folded && `(${rows})`;

  // Places the menu at the button's lower right corner, since a click made by key has no useful
  // pointer position.
  function showMenuAtButton(event: MouseEvent) {
    const { right, bottom } = event.currentTarget.getBoundingClientRect();
    // Wrapped in a function because the bare method would lose the event it belongs to.
    const preventDefault = () => event.preventDefault();
    // `detail` counts mouse clicks and is 0 for a click made by key. Then the menu's first item
    // takes the focus.
    onMenu({ clientX: right, clientY: bottom, preventDefault, focusFirstItem: event.detail === 0 });
  }

  return (
    <div
      className={classNames('vz-row vz-category__head', hasMenuOpen && 'vz-row--menu-open')}
      onPointerDown={grip.onPointerDown}
    >
      <DragHandle grip={grip} name={section.name} />
      <button
        ref={ref}
        type="button"
        className="vz-category__toggle"
        aria-expanded={!folded}
        data-arrow-stop
        onClick={onToggle}
        onContextMenu={onMenu}
        onKeyDown={openMenuByKey}
      >
        <ChevronDown className="vz-row-mark vz-fold-arrow" aria-hidden />
        <span className="vz-row-name" title={section.name}>
          {section.name}
        </span>
        {size && <span className="vz-category__size"> {size}</span>}
        <span className="vz-compact-row__marks">
          {section.isMentioned && (
            <span className="vz-row-mention" role="img" aria-label={t('base.conversationList.mentionMarker')}>
              @
            </span>
          )}
          <UnreadBadge count={folded ? section.unread : 0} />
        </span>
      </button>
      <IconButton
        className="vz-category__more"
        size="sm"
        icon={<Ellipsis />}
        label={t('base.threadPanel.moreActions')}
        aria-haspopup="menu"
        onClick={showMenuAtButton}
      />
    </div>
  );
}

interface RenameProps {
  name: string;
  /** Answers whether it was saved. If not, the field stays. */
  onConfirm(name: string): Promise<boolean>;
  /** `hadFocus`: the focus needs a new place. */
  onEnd(hadFocus: boolean): void;
}

/** The header while its name is edited. Leaving the field saves a new name. */
export function CategoryRename({ name, onConfirm, onEnd }: RenameProps) {
  const { t } = useI18n();
  const [text, setText, , untilSaved] = useKeptText(`category:${name}`, name);
  const form = useRef<HTMLFieldSetElement>(null);
  // A ref, because a blur can arrive before the next render and must already see the new value.
  const isEnding = useRef(false);
  const typed = text.trim();

  function end() {
    // Set before `onEnd`, so that a blur caused by closing the form doesn't count as leaving the
    // field.
    isEnding.current = true;
    // Asked while the form is still in the page. If the user has already moved on to something
    // else, the answer is false and the focus can stay there.
    onEnd(form.current?.matches(':focus-within') ?? false);
  }

  async function confirm() {
    // Enter does nothing on a blank name or while a save is running.
    if (!typed || isEnding.current) return;
    // Held during the save. If that doesn't succeed, the flag is released and the user can try
    // again.
    isEnding.current = true;
    if (await untilSaved(() => onConfirm(typed))) end();
    else isEnding.current = false;
  }

  return (
    <fieldset
      ref={form}
      className="vz-category__rename"
      onBlur={({ currentTarget, relatedTarget }) => {
        // Going from the field to one of the buttons stays inside the fieldset and is not leaving
        // it.
        if (isEnding.current || currentTarget.contains(relatedTarget)) return;
        // With the name "Trips", typing "Travel" saves on leaving, while " Trips " or a blank
        // field just closes the form.
        if (typed && typed !== name) void confirm();
        else end();
      }}
      onKeyDown={(event) => event.key === 'Escape' && !belongsToInputMethod(event.nativeEvent) && end()}
    >
      <VZInput
        size="sm"
        autoFocus
        aria-label={t('base.createCategory.name')}
        value={text}
        onFocus={(event) => event.target.select()}
        onChange={setText}
        onEnterPress={confirm}
      />
      <IconButton
        size="sm"
        keepFocus
        icon={<Check />}
        label={t('base.common.ok')}
        disabled={!typed}
        onClick={confirm}
      />
      <IconButton size="sm" keepFocus icon={<X />} label={t('base.common.cancel')} onClick={end} />
    </fieldset>
  );
}
