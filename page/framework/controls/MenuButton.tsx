import { type ComponentProps, type ReactNode, useRef, useState } from 'react';
import { IconButton } from './IconButton';
import { NavFlyout } from './NavFlyout';

interface MenuButtonProps extends Omit<ComponentProps<typeof IconButton>, 'ref' | 'onClick' | 'children'> {
  /** The menu's items. */
  children: ReactNode;
}

/** An icon button with a menu beneath it, which bears its label and closes when an item is chosen. */
export function MenuButton({ children, ...button }: MenuButtonProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <IconButton {...button} ref={trigger} aria-haspopup="menu" aria-expanded={open} onClick={() => setOpen(!open)} />
      <NavFlyout
        open={open}
        onOpenChange={setOpen}
        triggerRef={trigger}
        placement="bottom-end"
        role="menu"
        ariaLabel={button.label}
      >
        {/* biome-ignore lint/a11y: it only overhears the clicks of the items */}
        <div onClick={() => setOpen(false)}>{children}</div>
      </NavFlyout>
    </>
  );
}
