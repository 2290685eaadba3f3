import type { ReactNode } from 'react';
import { textOf } from '@/imClient/contents';
import type { CellProps } from '../contracts';
import './notices.css';

/** A sentence about the conversation, which has no sender and no menu. */
export function SystemLine({ children }: { children: ReactNode }) {
  return <p className="vz-message-system">{children}</p>;
}

export function SystemCell({ message: { content } }: CellProps) {
  return <SystemLine>{'displayText' in content && textOf(content.displayText)}</SystemLine>;
}
