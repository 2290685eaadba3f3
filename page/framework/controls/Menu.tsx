import type { ComponentProps, ReactNode } from 'react';
import { classNames } from './classNames';
import './Menu.css';

interface MenuItemProps extends ComponentProps<'button'> {
  icon?: ReactNode;
  /** At the row's end: a shortcut, a tick, a chevron. */
  trailing?: ReactNode;
  danger?: boolean;
}

/** A row of a floating panel. In a panel that is no menu, pass `role="button"`. */
export function MenuItem({ icon, trailing, danger = false, className, children, ...attributes }: MenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      className={classNames('vz-menu__item', danger && 'vz-menu__item--danger', className)}
      {...attributes}
    >
      {icon}
      <span className="vz-menu__label">{children}</span>
      {trailing && <span className="vz-menu__trailing">{trailing}</span>}
    </button>
  );
}

export function MenuTitle({ children }: { children: ReactNode }) {
  return <div className="vz-menu__title">{children}</div>;
}

export function MenuSeparator() {
  return <hr className="vz-menu__separator" />;
}
