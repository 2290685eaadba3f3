import type { ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import './rows.css';

interface ActionListItemProps {
  icon: ReactNode;
  label: string;
  desc?: string;
  variant?: 'default' | 'join' | 'create';
  compact?: boolean;
  trailing?: ReactNode;
  onClick?: () => void;
}

/** An entry below the rows of a space list, its icon in line with their avatars. */
export function ActionListItem({
  icon,
  label,
  desc,
  variant = 'default',
  compact = false,
  trailing,
  onClick,
}: ActionListItemProps) {
  return (
    <button
      type="button"
      className={classNames('vz-action-item', `vz-action-item--${variant}`, compact && 'vz-action-item--compact')}
      onClick={() => onClick?.()}
    >
      <span className="vz-action-item__icon">{icon}</span>
      <span className="vz-action-item__text">
        {label} {desc && <span className="vz-action-item__desc">{desc}</span>}
      </span>
      {trailing && <span className="vz-action-item__trailing">{trailing}</span>}
    </button>
  );
}
