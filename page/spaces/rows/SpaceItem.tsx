import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { Badge } from '@/framework/controls/Badge';
import { classNames } from '@/framework/controls/classNames';
import { SpaceAvatar, type SpaceAvatarSize } from './SpaceAvatar';
import './rows.css';

interface SpaceItemProps {
  name: string;
  logo?: string;
  meta?: ReactNode;
  selected?: boolean;
  avatarSize?: SpaceAvatarSize;
  /** Controls of their own: pressing one doesn't choose the row. */
  actions?: ReactNode;
  unreadCount?: number;
  /** "new" for what arrived since the user last looked, "total" for all that is unread. */
  unreadTone?: 'total' | 'new';
  unreadLabel?: string;
  onClick?: () => void;
}

export function SpaceItem({
  name,
  logo,
  meta,
  selected = false,
  avatarSize = 'md',
  actions,
  unreadCount = 0,
  unreadTone = 'total',
  unreadLabel,
  onClick,
}: SpaceItemProps) {
  const unread = selected ? 0 : Math.floor(unreadCount);
  return (
    <div className={classNames('vz-space-item', selected && 'vz-space-item--selected')}>
      <span aria-hidden>
        <SpaceAvatar name={name} logo={logo} size={avatarSize} />
      </span>
      <button
        type="button"
        className="vz-space-item__button"
        title={name}
        aria-current={selected || undefined}
        aria-description={unread > 0 ? unreadLabel : undefined}
        onClick={() => onClick?.()}
      >
        <span className="vz-space-item__name">{name}</span>{' '}
        {meta && <span className="vz-space-item__meta">{meta}</span>}
      </button>
      {actions && <span className="vz-space-item__actions">{actions}</span>}
      <span className="vz-space-item__mark">
        {selected && <Check size={16} />}
        <Badge
          className={`vz-space-item__unread--${unreadTone}`}
          count={unread}
          role={unreadLabel && 'img'}
          aria-label={unreadLabel}
        />
      </span>
    </div>
  );
}
