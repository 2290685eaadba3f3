/*
 * Draws a progress bar that fills to a given share of its width or, with none given, only shows
 * that work is going on.
 */
import { classNames } from './classNames';
import './ProgressBar.css';

interface ProgressBarProps {
  label: string;
  /** 0 to 100. Without it the bar shows a sliding segment. */
  percent?: number;
  className?: string;
}

export function ProgressBar({ label, percent, className }: ProgressBarProps) {
  // Compared with undefined, so 0 counts as known and draws an empty bar.
  const known = percent !== undefined;
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
      className={classNames('vz-progress', !known && 'vz-progress--indeterminate', className)}
    >
      <div className="vz-progress__fill" style={known ? { width: `${percent}%` } : undefined} />
    </div>
  );
}
