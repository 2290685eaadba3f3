import { type CSSProperties, type ReactNode, useEffect, useEffectEvent, useMemo, useState } from 'react';
import type { ChatChannelRef } from './chatAdapters';
import { reportChatFailure, useChatClient, useChatHostCapabilities } from './chatContext';
import { type HoldState, holdConversation } from './holdConversation';

interface WindowState extends HoldState {
  channel: ChatChannelRef;
  retry(): void;
}

interface ManagedConversationWindowProps {
  channel: ChatChannelRef;
  /** An inactive window shows its children and leases nothing. */
  activate?: boolean;
  className?: string;
  style?: CSSProperties;
  'data-channel'?: string;
  onError?(error: Error): void;
  children?: ReactNode | ((state: WindowState) => ReactNode);
}

/** Leases the conversation of one channel from the nearest `ChatProvider` for as long as it is shown. */
export function ManagedConversationWindow(props: ManagedConversationWindowProps) {
  const { channel, activate = true, className, style, onError, children } = props;
  const { channelId, channelType } = channel;
  const client = useChatClient();
  const host = useChatHostCapabilities();
  const [retries, setRetries] = useState(0);
  const request = useMemo(
    () => (activate ? { client, channel: { channelId, channelType }, retries } : undefined),
    [activate, client, channelId, channelType, retries],
  );
  // The state names its request, so that one channel's lease never shows, not even for a frame, under another.
  const [held, setHeld] = useState<{ request: object; state: HoldState }>();

  const report = useEffectEvent((error: Error) =>
    reportChatFailure(error, 'conversation-open-failed', { onError, host }),
  );
  useEffect(() => {
    if (!request) return;
    return holdConversation(request.client, request.channel, (state) => {
      setHeld({ request, state });
      if (state.error) report(state.error);
    });
  }, [request]);

  const state = held && held.request === request ? held.state : { isLeased: false };
  const retry = () => setRetries((count) => count + 1);
  return (
    <div className={className} style={style} data-channel={props['data-channel'] ?? channelId}>
      {typeof children === 'function' ? children({ ...state, channel, retry }) : children}
    </div>
  );
}
