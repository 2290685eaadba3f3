/*
 * Draws the tab from `sections` and the state of `vm`: a failure with a retry button, a skeleton,
 * an empty state, or the sections in a sortable list. Nothing here subscribes to `vm`; it is read
 * while rendering, so a change shows once an owner draws the list again. All sections share one
 * menu and one `marks` object, and a drop ends in `vm.sortCategories`. The scroll offset lives in
 * `vm`, which lets it outlast this component.
 */
import { Folder, MessagesSquare } from 'lucide-react';
import { type KeyboardEvent, useCallback, useMemo } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Channel } from '@/imClient/records';
import { indexAfterKey } from '../list/arrange';
import { arrowStopsIn, keepRowFocus } from '../list/rowFocus';
import { useListMenu } from '../list/useListMenu';
import { CategorySection } from './CategorySection';
import { SortableList } from './dragging';
import { categoryOrderAfterDrag } from './dragOrder';
import type { FollowVM } from './FollowVM';
import type { Section } from './sections';
import './FollowedList.css';

interface Props {
  vm: FollowVM;
  sections: readonly Section[];
  /** Whether the user is in any group that could be filed. */
  hasGroups: boolean;
  /** The open channel. */
  select?: Channel;
  onOpen(channel: Channel): void;
}

/** The "Following" tab: what the user has chosen, in their own categories. */
export function FollowedList({ vm, sections, hasGroups, select, onOpen }: Props) {
  const { t } = useI18n();
  const menu = useListMenu();
  const { showsLoading } = vm;
  const selected = select?.getChannelKey();
  // Goes to every section, and is a new object only when the selection or the menu's owner
  // changes, so other renders don't look like a change of this prop.
  const marks = useMemo(() => ({ selected, menuOwner: menu.ownerKey }), [selected, menu.ownerKey]);
  // React calls a ref function again whenever it is another function. Without `useCallback` each
  // render would throw the list back to the stored offset; this way it happens when the element
  // appears or `vm` is replaced.
  const scrollBack = useCallback((top: Element | null) => top?.parentElement?.scrollTo(0, vm.scrollTop), [vm]);

  // Loading goes before failure: as soon as `showsLoading` is true again, the message gives way to
  // the skeleton or the sections.
  if (vm.failed && !showsLoading) {
    const retry = <VZButton onClick={() => vm.reload()}>{t('base.conversationListWithCategory.retry')}</VZButton>;
    return <EmptyState error title={t('base.conversationListWithCategory.loadFailed')} action={retry} />;
  }
  const skeleton = <Skeleton label={t('base.chatPage.conversationLoadingHint')} rows={4} face={24} />;
  if (sections.length === 0) return showsLoading ? skeleton : <NoCategories vm={vm} hasGroups={hasGroups} />;

  function sort(dragged: string, target: string) {
    // Starts from all categories rather than from `sections`, because the order must also name
    // those that don't show. It is undefined when nothing moves, as after a drop on the item
    // itself, and then no request goes out.
    const order = categoryOrderAfterDrag(vm.categories.data, dragged, target);
    if (order) void vm.sortCategories(order);
  }

  // The rows stay under the grey ones, and with them the scroll offset and a name that is being typed.
  return (
    <div className="vz-followed" aria-busy={showsLoading}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only overhears the keys of its buttons */}
      <div
        ref={keepRowFocus}
        className="vz-followed__sections"
        onKeyDown={moveFocus}
        onScroll={({ currentTarget }) => {
          menu.hide();
          // Set without a call of `onChange`, so scrolling draws nothing again.
          vm.scrollTop = currentTarget.scrollTop;
        }}
      >
        {/* Above the rows, since each draws itself at once if it is in view by then. */}
        <span ref={scrollBack} hidden />
        <SortableList
          ids={sections.map(({ id }) => id)}
          nameOf={(key) => sections.find(({ id }) => id === key)?.name ?? t('base.chatSidebar.categoryFallback')}
          onDrop={sort}
        >
          {sections.map((section) => (
            <CategorySection
              key={section.id}
              vm={vm}
              section={section}
              showMenu={menu.show}
              marks={marks}
              onOpen={onOpen}
            />
          ))}
        </SortableList>
      </div>
      {showsLoading && skeleton}
      {menu.element}
    </div>
  );
}

function NoCategories({ vm, hasGroups }: Pick<Props, 'vm' | 'hasGroups'>) {
  const { t } = useI18n();
  // Undefined where no feature creates groups; the empty state then has no button.
  const { startGroup } = vm;
  // All categories count here, also those without a section. A user who has no groups but does
  // have the default category is therefore offered to create a category, not to start a group.
  if (!hasGroups && vm.categories.data.length === 0) {
    return (
      <EmptyState
        icon={<MessagesSquare />}
        title={t('base.categoryEmpty.noGroupsTitle')}
        description={t('base.categoryEmpty.noGroupsDesc')}
        action={
          startGroup && (
            <VZButton variant="primary" onClick={() => startGroup()}>
              {t('base.categoryEmpty.startGroup')}
            </VZButton>
          )
        }
      />
    );
  }
  return (
    <EmptyState
      icon={<Folder />}
      title={t('base.categoryEmpty.organizeTitle')}
      description={t('base.categoryEmpty.organizeDesc')}
      action={
        <VZButton variant="primary" onClick={() => vm.askForCategory()}>
          {t('base.categoryEmpty.createCategory')}
        </VZButton>
      }
    />
  );
}

/**
 * Moves the focus among the stops of the list with the keyboard. A key pressed in an element that
 * isn't a stop is left alone, so a text field inside a row keeps its own keys.
 */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const stops = arrowStopsIn(event.currentTarget);
  const from = stops.indexOf(event.target as HTMLElement);
  const next = from < 0 ? undefined : indexAfterKey(event.key, from, stops.length);
  if (next === undefined) return;
  // Comes after the return above, so keys that move nothing keep their usual effect, while those
  // that do move the focus don't scroll the list as well.
  event.preventDefault();
  stops[next]?.focus();
}
