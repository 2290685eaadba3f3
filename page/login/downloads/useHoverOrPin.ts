import { useEffect, useRef, useState } from 'react';

/** Long enough for the pointer to cross the gap between a button and its popover. */
const CLOSE_DELAY_MS = 100;

/** Something that shows while the pointer is over it, and stays once it has been pinned. */
export function useHoverOrPin() {
  const [hovered, setHovered] = useState(false);
  const [pinned, setPinned] = useState(false);
  const closeTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(closeTimer.current), []);

  return {
    visible: hovered || pinned,
    hoverHandlers: {
      onMouseEnter() {
        clearTimeout(closeTimer.current);
        setHovered(true);
      },
      onMouseLeave() {
        clearTimeout(closeTimer.current);
        closeTimer.current = setTimeout(() => setHovered(false), CLOSE_DELAY_MS);
      },
    },
    togglePin: () => setPinned(!pinned),
    close() {
      clearTimeout(closeTimer.current);
      setHovered(false);
      setPinned(false);
    },
  };
}
