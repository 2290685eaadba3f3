import type { Ref } from 'react';
import { classNames } from './classNames';
import './Spinner.css';

interface SpinnerProps {
  ref?: Ref<HTMLSpanElement>;
  size?: 'sm' | 'md' | 'lg';
  /** Says what is awaited. Without it the spinner is decoration beside a text that says so. */
  label?: string;
  className?: string;
}

export function Spinner({ ref, size = 'md', label, className }: SpinnerProps) {
  const classes = classNames('vz-spinner', `vz-spinner--${size}`, className);
  return label ? (
    <span ref={ref} className={classes} role="status" aria-label={label} />
  ) : (
    <span ref={ref} className={classes} aria-hidden />
  );
}
