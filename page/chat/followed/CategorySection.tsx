import { Pencil, Trash2, UsersRound } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { classNames } from '@/framework/controls/classNames';
import type { ContextMenuItem } from '@/framework/controls/contextMenu/ContextMenus';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { wholePage } from '@/framework/leaving/places';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { getImChannelDisplayName } from '@/im/channels/channelName';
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
  menu: ReturnType<typeof useListMenu>;
  select?: Channel;
  onOpen(channel: Channel): void;
}

export function CategorySection({ vm, section, menu, select, onOpen }: Props) {
  const { id, name } = section;
  const drag = useDrag(id);
  const header = useRef<HTMLButtonElement>(null);
  const [renaming, setRenaming] = useState(false);
  const folded = vm.folding.isCategoryFolded(id);
  const menuKey = `category:${id}`;
  const host: RowHost = {
    select,
    onOpen,
    menuOwner: menu.ownerKey,
    onMenu: (event, row) => menu.show(event, row.channel.getChannelKey(), followedRowMenu(row, vm, id)),
  };

  function endRenaming(hadFocus: boolean) {
    flushSync(() => setRenaming(false));
    if (hadFocus) header.current?.focus();
  }

  return (
    <section className="vz-category" aria-label={name} {...drag.item}>
      {renaming ? (
        // The column stays when another chat is opened beside it.
        <PlaceContext value={wholePage}>
          <CategoryRename name={name} onConfirm={(typed) => vm.renameCategory(id, typed)} onEnd={endRenaming} />
        </PlaceContext>
      ) : (
        <CategoryHeader
          ref={header}
          section={section}
          folded={folded}
          hasMenuOpen={menu.ownerKey === menuKey}
          drag={drag}
          onToggle={() => vm.toggleCategory(id)}
          onMenu={(event) =>
            menu.show(
              event,
              menuKey,
              categoryMenu(vm, section, () => setRenaming(true)),
            )
          }
        />
      )}
      <div className={classNames('vz-category__body', folded && 'vz-category__body--folded')} inert={folded}>
        <div>
          <Entries vm={vm} entries={section.entries} host={host} />
        </div>
      </div>
    </section>
  );
}

function Entries({ vm, entries, host }: { vm: FollowVM; entries: readonly FollowedEntry[]; host: RowHost }) {
  const { t } = useI18n();
  if (entries.length === 0) return <p className="vz-category__empty">{t('base.categorySection.noGroups')}</p>;

  const nameOf = (key: string) =>
    getImChannelDisplayName(entries.find((entry) => entryKeyOf(entry) === key)?.conversation.channelInfo);

  function sort(dragged: string, target: string) {
    const order = followOrderAfterDrag(entries, dragged, target);
    if (order) void vm.sortItems(order);
  }

  return (
    <SortableList ids={entries.filter(isDraggable).map(entryKeyOf)} nameOf={nameOf} onDrop={sort}>
      <ul>
        {entries.map((entry) =>
          isDraggable(entry) ? (
            <Entry key={entryKeyOf(entry)} vm={vm} entry={entry} host={host} />
          ) : (
            <li key={entryKeyOf(entry)}>
              <CompactRow conversation={entry.conversation} host={host} />
            </li>
          ),
        )}
      </ul>
    </SortableList>
  );
}

/** A group is dragged together with its threads. */
function Entry({ vm, entry, host }: { vm: FollowVM; entry: FollowedEntry; host: RowHost }) {
  const { conversation, threads: list } = entry;
  const { channelID } = conversation.channel;
  const drag = useDrag(entryKeyOf(entry));
  const folded = vm.folding.areThreadsFolded(channelID);
  const threads = list.length > 0 ? { list, folded, toggle: () => vm.toggleThreads(channelID) } : undefined;
  return (
    <li {...drag.item}>
      <CompactRow conversation={conversation} host={host} drag={drag} threads={threads} />
      {threads && !folded && (
        <ul className="vz-category__threads">
          {list.map((thread) => (
            <li key={thread.channel.channelID}>
              <CompactRow conversation={thread} host={host} />
            </li>
          ))}
        </ul>
      )}
    </li>
  );
}

function categoryMenu(vm: FollowVM, { id, name }: Section, rename: () => void): ContextMenuItem[] {
  const { startGroup } = vm;
  const askToDelete = () =>
    vzConfirm({
      title: t('base.chatSidebar.confirm.deleteCategoryTitle'),
      content: t('base.chatSidebar.confirm.deleteCategoryContent', { values: { name } }),
      okText: t('base.chatSidebar.action.delete'),
      okType: 'danger',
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
