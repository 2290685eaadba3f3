/*
 * Offers a chat client and the host's capabilities to the tree below and, when asked, starts and
 * stops that client along with the tree. Client, bootstrap and retry count together make one run
 * object; an effect hands it to the `ChatLifecycle`, which reports the outcome back under the same
 * object. Rendering compares the two, so managed children show only for the run that is current.
 * Without a managed bootstrap there is no run and the children show at once.
 */
import { type ReactNode, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { ChatBootstrap } from './chatAdapters';
import {
  ChatContext,
  type ChatFailureCode,
  type ChatHostCapabilities,
  ChatHostContext,
  reportChatFailure,
} from './chatContext';
import { ChatLifecycle } from './chatLifecycle';
import type { ManagedChatClient } from './managedChatClient';

interface ChatProviderProps {
  client: ManagedChatClient;
  host?: ChatHostCapabilities;
  bootstrap?: ChatBootstrap;
  /** With a bootstrap: start and stop the client, and show the children only while it is started. */
  manageLifecycle?: boolean;
  lifecycleFallback?: ReactNode | ((state: { error: Error; retry(): void }) => ReactNode);
  onLifecycleError?(error: Error): void;
  children?: ReactNode;
}

export function ChatProvider(props: ChatProviderProps) {
  const { client, host, manageLifecycle = false, lifecycleFallback, onLifecycleError, children } = props;
  const bootstrap = useStableBootstrap(manageLifecycle ? props.bootstrap : undefined);
  // One lifecycle for the life of the component, so that a new client waits for the stop of the
  // former one.
  const [lifecycle] = useState(() => new ChatLifecycle());
  const [retries, setRetries] = useState(0);
  const retriesSeen = useRef(0);
  const run = useMemo(() => bootstrap && { client, bootstrap, retries }, [client, bootstrap, retries]);
  const [outcome, setOutcome] = useState<{ run: object; error?: Error }>();

  const report = useEffectEvent((error: Error, code: ChatFailureCode) =>
    reportChatFailure(error, code, { onError: onLifecycleError, host }),
  );
  useEffect(() => {
    if (!run) return;
    // Tells a user's retry from a new client or token: a click moves the count to 1 while 0 was
    // seen last, but a later token change finds 1 already seen.
    const isRetry = run.retries !== retriesSeen.current;
    retriesSeen.current = run.retries;
    return lifecycle.run({ ...run, isRetry, report, onSettled: (error) => setOutcome({ run, error }) });
  }, [lifecycle, run]);

  function content(): ReactNode {
    if (!run) return children;
    if (outcome?.run !== run) return null;
    if (!outcome.error) return children;
    if (typeof lifecycleFallback !== 'function') return lifecycleFallback;
    // The count comes from this render, so a double click asks for one retry.
    return lifecycleFallback({ error: outcome.error, retry: () => setRetries(retries + 1) });
  }

  const context = useMemo(() => ({ client, host }), [client, host]);
  return (
    <ChatContext value={context}>
      <ChatHostContext value={host}>{content()}</ChatHostContext>
    </ChatContext>
  );
}

/** A copy that keeps its identity while its values stay, so that a record written in place doesn't restart the client. */
function useStableBootstrap(bootstrap: ChatBootstrap | undefined): ChatBootstrap | undefined {
  // Tells an absent bootstrap from an empty one, whose fields are undefined too.
  const given = bootstrap !== undefined;
  const { endpoint, token, session, space, initialChannel } = bootstrap ?? {};
  const { channelId, channelType } = initialChannel ?? {};
  return useMemo(() => {
    if (!given) return undefined;
    const hasChannel = channelId !== undefined && channelType !== undefined;
    return { endpoint, token, session, space, initialChannel: hasChannel ? { channelId, channelType } : undefined };
  }, [given, endpoint, token, session, space, channelId, channelType]);
}
