/*
 * Lets all rows of a list share one menu element, whose items and owner are replaced at each
 * opening. The caller has to render the returned element, or show and hide have no handle to act
 * on.
 */
import { useCallback, useRef, useState } from 'react';
import {
  type ContextMenuItem,
  ContextMenus,
  type ContextMenusHandle,
  type MenuOpeningEvent,
} from '@/framework/controls/contextMenu/ContextMenus';

/** The one context menu of a list. `ownerKey` names the row whose menu is open. */
export function useListMenu() {
  const handle = useRef<ContextMenusHandle>(null);
  const [opened, setOpened] = useState<{ ownerKey: string; items: ContextMenuItem[] }>();
  const show = useCallback((event: MenuOpeningEvent, ownerKey: string, items: ContextMenuItem[]) => {
    handle.current?.show(event);
    setOpened({ ownerKey, items });
  }, []);
  return {
    show,
    // Leaves ownerKey alone; onHide clears it.
    hide: () => handle.current?.hide(),
    ownerKey: opened?.ownerKey,
    element: <ContextMenus ref={handle} menus={opened?.items ?? []} onHide={() => setOpened(undefined)} />,
  };
}
