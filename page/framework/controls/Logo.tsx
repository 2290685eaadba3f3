import { classNames } from './classNames';
import './Logo.css';

/** The product's mark. It is decoration: the name stands beside it as text. */
export function Logo({ size = 32, className }: { size?: number; className?: string }) {
  return (
    <span className={classNames('vz-logo', className)} style={{ width: size, height: size }}>
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <path d="M8 11V9.5A6.5 6.5 0 0 1 14.5 3H20v1.5A6.5 6.5 0 0 1 13.5 11Z" />
        <path d="M4 21v-1.5A6.5 6.5 0 0 1 10.5 13H16v1.5A6.5 6.5 0 0 1 9.5 21Z" />
      </svg>
    </span>
  );
}
