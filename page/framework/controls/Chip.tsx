import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import './Chip.css';

/** A small rounded button that is on or off: a reaction, a filter. */
export function Chip({ pressed, className, ...attributes }: ComponentProps<'button'> & { pressed?: boolean }) {
  return <button type="button" className={classNames('vz-chip', className)} aria-pressed={pressed} {...attributes} />;
}
