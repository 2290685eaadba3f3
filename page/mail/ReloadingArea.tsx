import type { ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Skeleton } from '@/framework/controls/Skeleton';
import './ReloadingArea.css';

interface ReloadingAreaProps {
  loading: boolean;
  /** Says what is loading. */
  label: string;
  rows?: number;
  className?: string;
  children: ReactNode;
}

/** What was there stays for the moment that a quick answer takes. Only a slow one is waited for with grey rows. */
export function ReloadingArea({ loading, label, rows, className, children }: ReloadingAreaProps) {
  return (
    <div className={classNames('vz-mail-reloading', className)}>
      {children}
      {loading && <Skeleton className="vz-mail-reloading__cover" label={label} rows={rows} face={0} />}
    </div>
  );
}
