import { CircleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from './classNames';
import './EmptyState.css';

interface EmptyStateProps {
  icon?: ReactNode;
  /** What is missing, or what failed. */
  title: ReactNode;
  /** How to fill the place, or why it failed. */
  description?: ReactNode;
  action?: ReactNode;
  /** A failure rather than an absence: it has a red warning sign unless another icon is given, and the text is announced. */
  error?: boolean;
  className?: string;
}

export function EmptyState({
  error = false,
  icon = error && <CircleAlert />,
  title,
  description,
  action,
  className,
}: EmptyStateProps) {
  return (
    <div className={classNames('vz-state', error && 'vz-state--error', className)} role={error ? 'alert' : undefined}>
      {icon && <span className="vz-state__icon">{icon}</span>}
      <b>{title}</b>
      {description && <p className="vz-state__description">{description}</p>}
      {action && <div className="vz-state__action">{action}</div>}
    </div>
  );
}
