/*
 * Stands between page scripts and the host's channels, in an open and a closed form with the same
 * methods. The open form checks the channel against a list before it calls the host, and keeps a
 * set of registrations that ties the page's listener to the wrapper the host knows. Adding,
 * one-time delivery and removal all work through that set.
 */
import type { BridgeHost, BridgeListener } from '@platform/types';
import { ALLOWED_INVOKE_CHANNELS, ALLOWED_RECEIVE_CHANNELS, ALLOWED_SEND_CHANNELS } from '@shared/channels';
import type { DesktopIpcBridge } from '@shared/desktopRecords';

/** What a document gets that is not the shell page. */
export const closedIpcBridge: DesktopIpcBridge = {
  send() {},
  // Rejects instead of staying silent, so that a caller awaiting a reply doesn't wait forever.
  invoke: () => Promise.reject(new Error('IPC unavailable outside app shell')),
  on() {},
  once() {},
  removeListener() {},
};

type PageListener = (event: object, payload: never) => void;

interface Registration {
  channel: string;
  listener: PageListener;
  registered: BridgeListener;
}

function isAllowed(channels: readonly string[], channel: string, action: string): boolean {
  if (channels.includes(channel)) return true;
  console.warn(`[bridge] Blocked ${action} unknown channel: ${channel}`);
  return false;
}

/** Lets the page reach a channel only through the allow-list of its kind. */
export function createIpcBridge(host: BridgeHost): DesktopIpcBridge {
  const registrations = new Set<Registration>();

  function remove(registration: Registration): void {
    registrations.delete(registration);
    host.removeListener(registration.channel, registration.registered);
  }

  function listen(channel: string, listener: PageListener, once: boolean): void {
    if (!isAllowed(ALLOWED_RECEIVE_CHANNELS, channel, 'listener on')) return;
    const registration: Registration = {
      channel,
      listener,
      registered(payload) {
        // Removal comes first, so a one-time listener that throws or sets off the same event again
        // isn't called a second time.
        if (once) remove(registration);
        listener({}, payload as never);
      },
    };
    registrations.add(registration);
    host.on(channel, registration.registered);
  }

  return {
    send(channel, ...values) {
      if (isAllowed(ALLOWED_SEND_CHANNELS, channel, 'send to')) host.send(channel, ...values);
    },
    invoke(channel, ...values) {
      // The shell's handlers are checked against the same table of replies.
      if (isAllowed(ALLOWED_INVOKE_CHANNELS, channel, 'invoke to')) return host.invoke(channel, ...values) as never;
      return Promise.reject(new Error(`IPC channel not allowed: ${channel}`));
    },
    on: (channel, listener) => listen(channel, listener, false),
    once: (channel, listener) => listen(channel, listener, true),
    removeListener(channel, listener) {
      if (!isAllowed(ALLOWED_RECEIVE_CHANNELS, channel, 'removal on')) return;
      // With the same listener registered twice on a channel, the newest registration goes and the
      // older stays. The host has to be given the `registered` wrapper, as it doesn't know the
      // page's listener.
      const found = [...registrations].findLast((entry) => entry.channel === channel && entry.listener === listener);
      if (found) remove(found);
    },
  };
}
