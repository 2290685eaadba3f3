/*
 * Draws one rail entry as a button with an icon, a label and a badge. When the short label differs
 * from the full one, both are rendered, with class names that tell the expanded rail's from the
 * collapsed rail's; the short one is hidden from screen readers, so the entry isn't read twice.
 */
import { type ReactNode, useId } from 'react';
import { Badge } from '@/framework/controls/Badge';
import { classNames } from '@/framework/controls/classNames';
import { Tooltip } from '@/framework/controls/Tooltip';

interface NavItemProps {
  icon: ReactNode;
  label: string;
  /** For the collapsed rail. */
  shortLabel?: string;
  active: boolean;
  /**
   * Zero or missing leaves the button without a description.
   */
  badge?: number;
  trackObjectId: string;
  onClick(): void;
}

/** The button of one main menu. */
export function NavItem({ icon, label, shortLabel, active, badge = 0, trackObjectId, onClick }: NavItemProps) {
  // Ties the count to the button: the badge is aria-hidden and so no part of the name, but
  // aria-describedby may still point to it.
  const badgeId = useId();
  // False also for an empty short label or one equal to label.
  const isShortened = Boolean(shortLabel) && shortLabel !== label;
  return (
    <Tooltip content={isShortened && label} placement="right">
      <button
        type="button"
        className="vz-navrail__item"
        aria-describedby={badge > 0 ? badgeId : undefined}
        aria-current={active ? 'page' : undefined}
        data-track="nav_tab_switched"
        data-object-id={trackObjectId}
        onClick={onClick}
      >
        {icon}
        <span className={classNames('vz-navrail__label', isShortened && 'vz-navrail__label--expanded')}>{label}</span>
        {isShortened && (
          <span className="vz-navrail__label vz-navrail__label--collapsed" aria-hidden>
            {shortLabel}
          </span>
        )}
        <Badge id={badgeId} className="vz-navrail__badge" count={badge} aria-hidden />
      </button>
    </Tooltip>
  );
}
