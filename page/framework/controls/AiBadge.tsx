/*
 * Draws a Tag reading 'AI' unless other children are given; size only picks a class, and the
 * remaining attributes reach the Tag.
 */
import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import { Tag } from './Tag';

/** Marks a bot behind its name. */
export function AiBadge({
  size = 'default',
  className,
  children = 'AI',
  ...attributes
}: ComponentProps<'span'> & { size?: 'default' | 'small' }) {
  return (
    <Tag className={classNames('ai-badge', `ai-badge-${size}`, className)} {...attributes}>
      {children}
    </Tag>
  );
}
