import type { ReactNode } from 'react';
import { classNames } from './classNames';
import { type Tone, ToneIcon } from './ToneIcon';
import './Notice.css';

interface NoticeProps {
  tone?: Tone;
  action?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A banner that stays in the page for as long as what it says is true. */
export function Notice({ tone = 'info', action, className, children }: NoticeProps) {
  return (
    <div
      className={classNames('vz-notice', `vz-notice--${tone}`, className)}
      role={tone === 'error' ? 'alert' : 'status'}
    >
      <ToneIcon tone={tone} size={16} />
      <div className="vz-notice__text">{children}</div>
      {action}
    </div>
  );
}
