import type { CSSProperties } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { MessageRow, type MessageRowProps } from '../row/MessageRow';
import { ThreadIndicator, type ThreadSummary } from './ThreadIndicator';
import './MessageBase.css';

interface MessageBaseProps extends Pick<MessageRowProps, 'message' | 'context' | 'ownRetry' | 'children'> {
  /** For a body that brings its own box, or needs none. */
  hiddeBubble?: boolean;
  bubbleStyle?: CSSProperties;
  threadInfo?: ThreadSummary;
  onThreadClick?: () => void;
}

/** A row whose body stands in a quiet box. */
export function MessageBase({
  hiddeBubble,
  bubbleStyle,
  threadInfo,
  onThreadClick,
  children,
  ...row
}: MessageBaseProps) {
  return (
    <MessageRow {...row} footer={threadInfo && <ThreadIndicator {...threadInfo} onClick={onThreadClick} />}>
      <div className={classNames('vz-msg-bubble', hiddeBubble && 'vz-msg-bubble--hidden')} style={bubbleStyle}>
        {children}
      </div>
    </MessageRow>
  );
}

/** The body of a message that this client can only say something about. */
export function MessageRemark({ children }: { children: string }) {
  return <p className="vz-msg-remark">{children}</p>;
}
