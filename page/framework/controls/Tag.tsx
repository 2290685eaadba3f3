import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import type { Tone } from './ToneIcon';
import './badges.css';

/** A word that says what something is or which state it is in: a role, "Approved". Grey without a tone. */
export function Tag({ tone, className, ...attributes }: ComponentProps<'span'> & { tone?: Tone }) {
  return <span className={classNames('vz-tag', tone && `vz-tag--${tone}`, className)} {...attributes} />;
}
