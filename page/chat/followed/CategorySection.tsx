/*
 * Draws one category of the followed conversations: its heading or rename form, and below it the
 * entries, each a conversation with its threads. Dragging works on two levels, as the whole
 * section has an id of its own and its entries form a sortable list inside it. Only the renaming
 * state lives here; folding, names, order and deletion go to the view model. Selection and open
 * menu travel down as keys, cut down to each entry on the way, so that memoized entries they don't
 * concern are left alone.
 */
import { Pencil, Trash2, UsersRound } from 'lucide-react';
import { memo, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { classNames } from '@/framework/controls/classNames';
import type { ContextMenuItem } from '@/framework/controls/contextMenu/ContextMenus';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { wholePage } from '@/framework/leaving/places';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import type { Channel } from '@/imClient/records';
import { followedRowMenu } from '../list/rowMenu';
import type { useListMenu } from '../list/useListMenu';
import { CategoryHeader, CategoryRename } from './CategoryHeader';
import { CompactRow, type RowHost } from './CompactRow';
import { SortableList, useDrag } from './dragging';
import { entryKeyOf, followOrderAfterDrag, isDraggable } from './dragOrder';
import type { FollowVM } from './FollowVM';
import type { FollowedEntry, Section } from './sections';

interface Props {
  vm: FollowVM;
  section: Section;
  showMenu: ReturnType<typeof useListMenu>['show'];
  marks: Marks;
  onOpen(channel: Channel): void;
}

/** The keys of the rows that stand out. */
export interface Marks {
  /** That of the open channel. */
  selected?: string;
  /**
   * That of the row or heading whose menu is open. A heading goes by `category:` and its id.
   */
  menuOwner?: string;
}

export const CategorySection = memo(function CategorySection({ vm, section, showMenu, marks, onOpen }: Props) {
  const { id, name, folded } = section;
  // `item` belongs to the whole section and `grip` to its heading. While the name is edited there
  // is no heading, and so nothing to drag by.
  const { item, grip } = useDrag(id);
  const header = useRef<HTMLButtonElement>(null);
  const [renaming, setRenaming] = useState(false);
  // Rows use their channel key in the same place, so the heading needs a key that differs from
  // theirs.
  const menuKey = `category:${id}`;
  // The memo holds only as long as the caller passes the same `showMenu` and `onOpen`.
  // `toggleThreads` is taken off the view model here, so it must work without it as `this`.
  const host = useMemo<RowHost>(
    () => ({
      onOpen,
      // The channel key given here is the one `marksOf` later compares with `menuOwner`.
      onMenu: (event, row) => showMenu(event, row.channel.getChannelKey(), followedRowMenu(row, vm, id)),
      toggleThreads: vm.toggleThreads,
    }),
    [vm, id, showMenu, onOpen],
  );

  // While the name is edited the heading is not in the page and its ref is empty. `flushSync` puts
  // it back at once; after an ordinary state update, `focus()` would come too early.
  function endRenaming(hadFocus: boolean) {
    flushSync(() => setRenaming(false));
    if (hadFocus) header.current?.focus();
  }

  return (
    <section className="vz-category" aria-label={name} {...item}>
      {renaming ? (
        // The column stays when another chat is opened beside it.
        <PlaceContext value={wholePage}>
          <CategoryRename name={name} onConfirm={(typed) => vm.renameCategory(id, typed)} onEnd={endRenaming} />
        </PlaceContext>
      ) : (
        <CategoryHeader
          ref={header}
          section={section}
          hasMenuOpen={marks.menuOwner === menuKey}
          grip={grip}
          onToggle={() => vm.toggleCategory(id)}
          onMenu={(event) =>
            showMenu(
              event,
              menuKey,
              categoryMenu(vm, section, () => setRenaming(true)),
            )
          }
        />
      )}
      <div className={classNames('vz-category__body', folded && 'vz-category__body--folded')} inert={folded}>
        <div>
          <Entries vm={vm} entries={section.entries} marks={marks} host={host} />
        </div>
      </div>
    </section>
  );
});

interface EntriesProps {
  vm: FollowVM;
  entries: readonly FollowedEntry[];
  marks: Marks;
  host: RowHost;
}

function Entries({ vm, entries, marks: { selected, menuOwner }, host }: EntriesProps) {
  const { t } = useI18n();
  if (entries.length === 0) return <p className="vz-category__empty">{t('base.categorySection.noGroups')}</p>;

  const nameOf = (key: string) =>
    getImChannelDisplayName(entries.find((entry) => entryKeyOf(entry) === key)?.conversation.channelInfo);

  // The drag may yield no new order, and then nothing is sent to the view model.
  function sort(dragged: string, target: string) {
    const order = followOrderAfterDrag(entries, dragged, target);
    if (order) void vm.sortItems(order);
  }

  return (
    <SortableList ids={entries.filter(isDraggable).map(entryKeyOf)} nameOf={nameOf} onDrop={sort}>
      <ul>
        {entries.map((entry) => {
          // Folded threads count too, though they have no row at that moment.
          const keys = [entry.conversation, ...entry.threads].map(({ channel }) => channel.getChannelKey());
          // For a group G with a thread T, a selected T gives T here and undefined in the other
          // entries. When the selection moves, only the entry it leaves and the one it enters get
          // a changed value.
          const marked = {
            selected: keys.find((key) => key === selected),
            menuOwner: keys.find((key) => key === menuOwner),
          };
          // The same test fills `ids` above, so `useDrag` inside Entry runs only for entries the
          // sortable list knows. Others become plain rows, without handle or threads.
          return isDraggable(entry) ? (
            <Entry key={entryKeyOf(entry)} entry={entry} host={host} {...marked} />
          ) : (
            <li key={entryKeyOf(entry)}>
              <CompactRow conversation={entry.conversation} host={host} {...marksOf(entry.conversation, marked)} />
            </li>
          );
        })}
      </ul>
    </SortableList>
  );
}

function marksOf({ channel }: ConversationWrap, { selected, menuOwner }: Marks) {
  // If nothing is selected or no menu is open, the key is undefined and matches no row.
  const key = channel.getChannelKey();
  return { selected: key === selected, hasMenuOpen: key === menuOwner };
}

/** A group is dragged together with its threads. */
const Entry = memo(function Entry({ entry, host, ...marked }: Marks & { entry: FollowedEntry; host: RowHost }) {
  // CompactRow adds `hiddenUnread` to the group's own count whether folded or not. It must be 0 or
  // unset while the threads are shown, or their messages would be counted twice.
  const { conversation, threads, folded, hiddenUnread } = entry;
  const { item, grip } = useDrag(entryKeyOf(entry));
  return (
    <li {...item}>
      <CompactRow
        conversation={conversation}
        host={host}
        {...marksOf(conversation, marked)}
        grip={grip}
        threads={threads.length > 0 ? (folded ? 'folded' : 'shown') : undefined}
        hiddenUnread={hiddenUnread}
        hidesMention={folded && threads.some(({ isMentionMe }) => isMentionMe)}
      />
      {threads.length > 0 && !folded && (
        <ul className="vz-category__threads">
          {threads.map((thread) => (
            <li key={thread.channel.channelID}>
              <CompactRow conversation={thread} host={host} {...marksOf(thread, marked)} />
            </li>
          ))}
        </ul>
      )}
    </li>
  );
});

/**
 * Called when the menu opens, outside of rendering. That is why the texts come from the imported
 * `t` and not from the hook.
 */
function categoryMenu(vm: FollowVM, { id, name }: Section, rename: () => void): ContextMenuItem[] {
  // May be undefined, and then its menu item is left out. As a constant it keeps its checked type
  // inside the click handler. It is called without the view model as `this`.
  const { startGroup } = vm;
  const askToDelete = () =>
    vzConfirm({
      title: t('base.chatSidebar.confirm.deleteCategoryTitle'),
      content: t('base.chatSidebar.confirm.deleteCategoryContent', { values: { name } }),
      okText: t('base.chatSidebar.action.delete'),
      okType: 'danger',
      // The menu item only asks; the deletion starts with the dialog's OK.
      onOk: () => vm.deleteCategory(id),
    });
  return [
    ...(startGroup
      ? [{ title: t('base.chatSidebar.context.startGroup'), icon: <UsersRound />, onClick: () => startGroup(id) }]
      : []),
    { title: t('base.chatSidebar.context.rename'), icon: <Pencil />, onClick: rename },
    { separator: true },
    { title: t('base.chatSidebar.context.deleteCategory'), icon: <Trash2 />, danger: true, onClick: askToDelete },
  ];
}
