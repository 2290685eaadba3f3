import { classNames } from './classNames';
import './Skeleton.css';

interface SkeletonProps {
  /** Says what is loading. */
  label: string;
  rows?: number;
  /** The side of each row's picture in pixels; 0 for rows of text only. */
  face?: number;
  className?: string;
}

/** Grey rows in the place of a list that is loading. They show after 200 ms, so a quick answer brings no flash. */
export function Skeleton({ label, rows = 6, face = 40, className }: SkeletonProps) {
  return (
    <div className={classNames('vz-skeleton', className)} role="status" aria-label={label} aria-busy>
      {Array.from({ length: rows }, (_, row) => row).map((row) => (
        <div key={row} className="vz-skeleton__row">
          {face > 0 && <span className="vz-skeleton__face" style={{ width: face }} />}
          <span className="vz-skeleton__lines" />
        </div>
      ))}
    </div>
  );
}
