import type { ReactNode, Ref } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Skeleton } from '@/framework/controls/Skeleton';
import './ReloadingArea.css';

interface ReloadingAreaProps {
  loading: boolean;
  /** Says what is loading. */
  label: string;
  rows?: number;
  /** Of the element that holds the children, and may scroll. */
  className?: string;
  ref?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** What was there stays for the moment that a quick answer takes. Only a slow one is waited for with grey rows. */
export function ReloadingArea({ loading, label, rows, className, ref, children }: ReloadingAreaProps) {
  return (
    <div className={classNames('vz-mail-reloading', loading && 'is-loading')}>
      <div ref={ref} className={className}>
        {children}
      </div>
      {loading && <Skeleton className="vz-mail-reloading__rows" label={label} rows={rows} face={0} />}
    </div>
  );
}
