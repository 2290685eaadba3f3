import type { ComponentProps, ReactNode } from 'react';
import { IconButton } from './IconButton';

interface IconClickProps extends Omit<ComponentProps<typeof IconButton>, 'icon' | 'label' | 'title' | 'size'> {
  /** A drawn icon, or the address of a picture. */
  icon: ReactNode;
  title: string;
  size?: 'sm' | 'md';
}

/** An icon button for a field's toolbar: a click leaves the caret in the field. */
export function IconClick({ icon, title, ...props }: IconClickProps) {
  const drawn = typeof icon === 'string' ? <img src={icon} alt="" width={20} height={20} draggable={false} /> : icon;
  return <IconButton keepFocus icon={drawn} label={title} {...props} />;
}
