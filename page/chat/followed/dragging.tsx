/*
 * Wraps dnd-kit into a vertical list that is sorted by pointer or keyboard and announced to screen
 * readers. `SortableList` holds the id of what is being dragged, draws a ghost with its name, and
 * reports a drop as two ids; it doesn't reorder anything itself, so the caller has to pass `ids`
 * in the new order. An item calls `useDrag` below the list and spreads `item` on its moving
 * element, while `grip` divides the listeners between the part for the pointer and `DragHandle`
 * for the keyboard.
 */
import {
  type Announcements,
  type CollisionDetection,
  closestCorners,
  DndContext,
  DragOverlay,
  KeyboardSensor,
  PointerSensor,
  pointerWithin,
  type UniqueIdentifier,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import {
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { GripVertical } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, type ReactNode, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { floatingHost } from '@/framework/controls/dialogStack';
import { useI18n } from '@/framework/text/I18nProvider';

/**
 * The pointer has to travel 6 pixels before a drag begins, so a plain click still reaches the row.
 */
const POINTER = { activationConstraint: { distance: 6 } };
/**
 * Makes an arrow key go to the neighbouring item instead of moving by a fixed distance.
 */
const KEYBOARD = { coordinateGetter: sortableKeyboardCoordinates };

/** What is dropped beside its list goes back to where it was. */
const findTarget: CollisionDetection = (drag) => (drag.pointerCoordinates ? pointerWithin(drag) : closestCorners(drag));

interface SortableListProps {
  ids: string[];
  nameOf(id: string): string;
  onDrop(dragged: string, target: string): void;
  children: ReactNode;
}

/** A list whose items are dragged into order. One may stand inside an item of another; nothing leaves its list. */
export function SortableList({ ids, nameOf, onDrop, children }: SortableListProps) {
  const { t } = useI18n();
  const [dragged, setDragged] = useState<string>();
  // Every item is drawn again for another array.
  const order = JSON.stringify(ids);
  // Callers may pass a fresh array at each render. ['a', 'b'] passed twice gives the same string,
  // so the array parsed the first time is handed out again.
  const items = useMemo<string[]>(() => JSON.parse(order), [order]);
  const sensors = useSensors(useSensor(PointerSensor, POINTER), useSensor(KeyboardSensor, KEYBOARD));
  const named = ({ id }: { id: UniqueIdentifier }) => ({ values: { name: nameOf(String(id)) } });
  const announcements: Announcements = {
    onDragStart: ({ active }) => t('base.chatSidebar.drag.picked', named(active)),
    // An item that has just been picked up lies over itself. Undefined keeps that silent, so the
    // announcement of the pick-up isn't talked over.
    onDragOver: ({ active, over }) =>
      over && over.id !== active.id ? t('base.chatSidebar.drag.over', named(over)) : undefined,
    onDragEnd: ({ active }) => t('base.chatSidebar.drag.dropped', named(active)),
    onDragCancel: () => t('base.chatSidebar.drag.cancelled'),
  };
  const screenReaderInstructions = { draggable: t('base.chatSidebar.drag.instructions') };

  return (
    <DndContext
      sensors={sensors}
      collisionDetection={findTarget}
      accessibility={{ announcements, screenReaderInstructions }}
      onDragStart={({ active }) => setDragged(String(active.id))}
      onDragCancel={() => setDragged(undefined)}
      onDragEnd={({ active, over }) => {
        setDragged(undefined);
        // `over` is null for a drop beside the list. A drop on its own place does arrive, with
        // both ids the same, and `onDrop` has to cope with that.
        if (over) onDrop(String(active.id), String(over.id));
      }}
    >
      <SortableContext items={items} strategy={verticalListSortingStrategy}>
        {children}
      </SortableContext>
      {createPortal(
        <DragOverlay dropAnimation={null}>
          {dragged && (
            <div className="vz-drag-ghost">
              <GripVertical className="vz-row-mark" aria-hidden />
              <span className="vz-row-name">{nameOf(dragged)}</span>
            </div>
          )}
        </DragOverlay>,
        floatingHost(),
      )}
    </DndContext>
  );
}

export type Grip = ReturnType<typeof useDrag>['grip'];

/**
 * `item` goes on what moves. Of its `grip`, `onPointerDown` goes on the part that the pointer takes it by, the rest to
 * `DragHandle`; it stays the same while others make room.
 */
export function useDrag(id: string) {
  // Finds its list through context, so it must run in a component inside the `SortableList`, with
  // an id that is among its `ids`.
  const sortable = useSortable({ id, transition: { duration: 180, easing: 'var(--vz-ease-out)' } });
  const { listeners, transform, transition, isDragging, setActivatorNodeRef } = sortable;
  // The link to the spoken instructions. The role and tab index that dnd-kit also offers aren't
  // needed, since the handle is a real button.
  const description = sortable.attributes['aria-describedby'];
  const grip = useMemo(
    () => ({
      // `listeners` holds the handlers of both sensors. Were it spread on the row whole, Enter or
      // Space on a row could reach the keyboard sensor; here keys come from the handle alone.
      onPointerDown: (event: PointerEvent) => listeners?.onPointerDown?.(event),
      handle: {
        ref: setActivatorNodeRef,
        'aria-describedby': description,
        'aria-pressed': isDragging,
        onKeyDown: (event: KeyboardEvent) => listeners?.onKeyDown?.(event),
      },
    }),
    [listeners, setActivatorNodeRef, description, isDragging],
  );
  // Unlike `grip`, this is new at each render, as `transform` changes while items make room.
  // `Translate` leaves out scaling, so items of different heights aren't stretched, and
  // `undefined` drops the data attribute where false would be written out as text.
  const item = {
    ref: sortable.setNodeRef,
    style: { transform: CSS.Translate.toString(transform), transition },
    'data-dragging': isDragging || undefined,
  };
  return { item, grip };
}

/** Shows that something can be dragged, and is the keyboard's way to do it. */
export function DragHandle({ grip, name }: { grip: Grip; name: string }) {
  const { t } = useI18n();
  const label = t('base.chatSidebar.drag.handle', { values: { name } });
  return (
    <button type="button" className="vz-drag-handle" aria-label={label} data-track-ignore {...grip.handle}>
      <GripVertical aria-hidden />
    </button>
  );
}
