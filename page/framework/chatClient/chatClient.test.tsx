/*
 * Tests the managed client and its React views against adapters that record their calls. The order
 * of that record is the main evidence: it shows which steps ran, which were undone and which were
 * tried again. The first group drives the client directly through overtaken, failing and late
 * steps; the second renders the provider and the window and watches the shown text together with
 * the record.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { ChatProvider } from './ChatProvider';
import { ChatConversationSupersededError } from './chatErrors';
import { ManagedConversationWindow } from './ManagedConversationWindow';
import { ChatClientEvent, ManagedChatClient } from './managedChatClient';

const A = { channelId: 'a', channelType: 1 };
const B = { channelId: 'b', channelType: 1 };

/** A client whose adapters write down each call; `on` lets the next call of a kind do something more, or fail. */
function setUp() {
  const calls: string[] = [];
  const next = new Map<string, () => unknown>();
  const step = async (call: string) => {
    // Written down before the effect runs, so a failing call is in the record too.
    calls.push(call);
    const effect = next.get(call);
    // Removed before use, so that the retry of a failed step succeeds.
    next.delete(call);
    await effect?.();
  };
  const client = new ManagedChatClient(
    { connect: () => step('connect'), disconnect: () => step('disconnect') },
    {
      openConversation: (channel) => step(`open ${channel.channelId}`).then(() => ({ channel })),
      closeConversation: ({ channel }) => step(`close ${channel.channelId}`),
    },
    {
      subscribeAdapter: {
        subscribe: ({ channelId }) => step(`subscribe ${channelId}`),
        unsubscribe: ({ channelId }) => step(`unsubscribe ${channelId}`),
      },
    },
  );
  const errors: string[] = [];
  client.subscribe(ChatClientEvent.Error, ({ message }) => errors.push(message));
  const on = (call: string, effect: () => unknown) => next.set(call, effect);
  const failOnce = (call: string) => on(call, () => Promise.reject(new Error(`no ${call}`)));
  return { client, calls, errors, on, failOnce };
}

describe('the client', () => {
  it('closes what an overtaken open has opened', async () => {
    const { client, calls, on } = setUp();
    await client.start({});
    // B is requested while A is in the adapter, so the count goes from 1 to 2 and A's handle must
    // be closed without ever being subscribed.
    on('open a', () => void client.openConversation(B));
    await expect(client.openConversation(A)).rejects.toBeInstanceOf(ChatConversationSupersededError);
    await expect.poll(() => client.activeConversation?.channel).toEqual(B);
    expect(calls).toEqual(['connect', 'open a', 'close a', 'open b', 'subscribe b']);
  });

  it('after a failed teardown refuses to open, and repeats only the step that failed', async () => {
    const { client, calls, errors, failOnce } = setUp();
    await client.start({});
    const lease = await client.openConversation(A);
    failOnce('unsubscribe a');
    lease.release();
    lease.release();
    expect(client.activeConversation).toBeUndefined();
    await expect(client.openConversation(B)).rejects.toThrow('must be restarted');
    await client.stop();
    // Leaves out connect, open a and subscribe a. The first unsubscribe is the release's, which
    // failed; the second is the stop's, which doesn't close again.
    expect(calls.slice(3)).toEqual(['close a', 'unsubscribe a', 'unsubscribe a', 'disconnect']);
    expect(errors).toEqual(['ManagedChatClient conversation teardown failed: no unsubscribe a']);
  });

  it('opens without a subscription that failed', async () => {
    const { client, calls, errors, failOnce } = setUp();
    await client.start({});
    failOnce('subscribe a');
    await client.openConversation(A);
    await client.stop();
    expect(calls).not.toContain('unsubscribe a');
    expect(errors).toEqual(['ManagedChatClient conversation subscription failed: no subscribe a']);
  });

  it('makes up for a disconnect that failed before it connects again', async () => {
    const { client, calls, errors, failOnce } = setUp();
    failOnce('connect');
    failOnce('disconnect');
    await expect(client.start({})).rejects.toThrow('ManagedChatClient start failed: no connect; no disconnect');
    // The failed connect and the failed cleanup are announced as one combined error.
    expect([client.status, errors.length]).toEqual(['failed', 1]);
    await client.start({});
    // The second disconnect belongs to the second start, which clears the old connection before it
    // connects.
    expect(calls).toEqual(['connect', 'disconnect', 'disconnect', 'connect']);
  });

  it('hears connection reports of the present start only', async () => {
    const { client, on } = setUp();
    await client.start({});
    const former = client.connectionContext;
    await client.stop();
    // The loss is reported before connect returns, so the start ends as disconnected.
    on('connect', () => client.connectionContext.onConnectionLost());
    await client.start({});
    // This context carries epoch 1, while the client has reached 3 after the stop and the second
    // start.
    former.onConnectionRestored();
    expect(client.status).toBe('disconnected');
    client.connectionContext.onConnectionRestored();
    expect(client.status).toBe('connected');
  });
});

describe('the views', () => {
  it('restart the client for a new token, and start nothing over a stop that failed', async () => {
    const { client, calls, failOnce } = setUp();
    const host = { reportError: vi.fn() };
    const view = (token: string) => (
      <ChatProvider
        {...{ client, host, bootstrap: { token } }}
        manageLifecycle
        lifecycleFallback={({ retry }) => <button type="button" onClick={retry} />}
      >
        running
      </ChatProvider>
    );
    const { rerender } = render(view('one'));
    await screen.findByText('running');
    // A new bootstrap object with an equal token must not restart the client.
    rerender(view('one'));
    failOnce('disconnect');
    rerender(view('two'));
    // The outcome at hand belongs to the former run, so the children vanish at once.
    expect(screen.queryByText('running')).toBeNull();

    const retry = await screen.findByRole('button');
    // No second connect: the failed stop holds back the new start until the user retries.
    expect(calls).toEqual(['connect', 'disconnect']);
    fireEvent.click(retry);
    await screen.findByText('running');
    expect(calls).toEqual(['connect', 'disconnect', 'disconnect', 'connect']);
    expect(host.reportError.mock.calls).toMatchObject([[{ code: 'chat-client-stop-failed' }]]);
  });

  it('lease the shown conversation, again after a failure or a restart, and let go of it when inactive', async () => {
    const { client, calls } = setUp();
    const onError = vi.fn();
    // Each render passes a new channel object; the window goes by its id and type.
    const view = (activate: boolean) => (
      <ChatProvider client={client}>
        <ManagedConversationWindow channel={{ ...A }} activate={activate} onError={onError}>
          {({ isLeased, error }) => error?.message ?? (isLeased ? 'leased' : 'free')}
        </ManagedConversationWindow>
      </ChatProvider>
    );
    const { rerender } = render(view(true));
    // The window mounts before the client runs; its refused open is tried again once the client
    // connects.
    await screen.findByText(/client is not started/);
    await act(() => client.start({}));
    await screen.findByText('leased');
    await act(() => client.stop());
    await screen.findByText('free');
    await act(() => client.start({}));
    await screen.findByText('leased');

    rerender(view(false));
    await expect.poll(() => calls.slice(-2)).toEqual(['close a', 'unsubscribe a']);
    // One for each start: the refused first attempt never reached the adapter.
    expect(calls.filter((call) => call === 'open a')).toHaveLength(2);
    // Only the refusal counts as an error; a stop just ends the lease.
    expect(onError).toHaveBeenCalledOnce();
  });
});
