import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import './badges.css';

const MAX_COUNT = 99;

interface BadgeProps extends Omit<ComponentProps<'span'>, 'children'> {
  count?: number;
  /** Only a dot: there is something new, but nothing to count. */
  dot?: boolean;
  /** Grey, and with the exact number. */
  muted?: boolean;
}

/** The unread count. It draws nothing for 0. */
export function Badge({ count = 0, dot = false, muted = false, className, ...attributes }: BadgeProps) {
  if (!dot && count <= 0) return null;
  const text = count > MAX_COUNT && !muted ? `${MAX_COUNT}+` : count;
  return (
    <span
      className={classNames('vz-badge', dot && 'vz-badge--dot', muted && 'vz-badge--muted', className)}
      {...attributes}
    >
      {!dot && text}
    </span>
  );
}
