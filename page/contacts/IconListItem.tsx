/*
 * Renders a menu item with an optional badge at its end; a count of 0, the default, or below
 * yields `false`, which React doesn't render.
 */
import type { ReactNode } from 'react';
import { Badge } from '@/framework/controls/Badge';
import { MenuItem } from '@/framework/controls/Menu';

interface IconListItemProps {
  icon: ReactNode;
  title: string;
  /** Shown from 1 on. */
  badge?: number;
  onClick(): void;
}

/** The row of a contacts header. */
export function IconListItem({ icon, title, badge = 0, onClick }: IconListItemProps) {
  return (
    <MenuItem icon={icon} trailing={badge > 0 && <Badge count={badge} />} onClick={onClick}>
      {title}
    </MenuItem>
  );
}
