import { classNames } from './classNames';
import './Spinner.css';

interface SpinnerProps {
  size?: 'sm' | 'md' | 'lg';
  /** Says what is awaited. Without it the spinner is decoration beside a text that says so. */
  label?: string;
  className?: string;
}

export function Spinner({ size = 'md', label, className }: SpinnerProps) {
  const classes = classNames('vz-spinner', `vz-spinner--${size}`, className);
  return label ? (
    <span className={classes} role="status" aria-label={label} />
  ) : (
    <span className={classes} aria-hidden />
  );
}
