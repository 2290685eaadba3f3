import { useSyncExternalStore } from 'react';
import { rightPane } from '@/framework/leaving/places';
import { ListenerList } from '@/framework/registry/listenerList';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import type { AgentMailbox } from './gateway/records';

/** The agent mailbox that the user works in, and the space that it belongs to. */
export interface AgentMailboxContext {
  spaceId: string;
  mailbox: AgentMailbox;
}

const REMEMBERED_KEY_PREFIX = 'zuno:mail:selected-agent-mailbox:';
const COMPARED_FIELDS = ['id', 'address', 'connectState', 'botId', 'agentName', 'outboundMode'] as const;

/** The agent mailboxes of the space aren't known yet, or couldn't be listed. */
type ContextGap = 'awaited' | { error: unknown };

const listeners = new ListenerList();
let snapshot: AgentMailboxContext | null = null;
let gap: ContextGap | undefined = 'awaited';

export function getAgentMailboxContext(): AgentMailboxContext | null {
  return snapshot;
}

/** Answers the removal. */
export function subscribeAgentMailboxContext(listener: () => void): () => void {
  return listeners.add(listener);
}

/** Sets the context without a question and without remembering a choice. Nobody hears of one that shows the same. */
export function replaceAgentMailboxContext(next: AgentMailboxContext | null): void {
  setContext(next, undefined);
}

/** There is no context until the agent mailboxes of the space are known. */
export function awaitAgentMailboxContext(): void {
  setContext(null, 'awaited');
}

export function failAgentMailboxContext(error: unknown): void {
  setContext(null, { error });
}

/** Why a context is missing, unless the space has no agent mailbox. */
export function getAgentMailboxContextGap(): ContextGap | undefined {
  return gap;
}

function setContext(next: AgentMailboxContext | null, nextGap: ContextGap | undefined): void {
  if (nextGap === gap && isSameContext(snapshot, next)) return;
  snapshot = next;
  gap = nextGap;
  listeners.call();
}

/** For a choice of the user's. `after` shows another mailbox, once a mail that is being written has given way. */
export function requestAgentMailboxSwitch(target: AgentMailboxContext, after?: () => void): void {
  const choose = () => {
    replaceAgentMailboxContext(target);
    rememberAgentMailbox(target.spaceId, target.mailbox.id);
  };
  if (snapshot?.spaceId === target.spaceId && snapshot.mailbox.id === target.mailbox.id) {
    choose();
    return;
  }
  rightPane.leave(() => {
    choose();
    after?.();
  });
}

export function useAgentMailboxContext(): AgentMailboxContext | null {
  return useSyncExternalStore(subscribeAgentMailboxContext, getAgentMailboxContext);
}

/** The id that the user chose last in this space and window, or the empty text. */
export function readRememberedAgentMailbox(spaceId: string): string {
  return safeSessionStorage.getItem(rememberedKeyOf(spaceId)) ?? '';
}

function rememberAgentMailbox(spaceId: string, mailboxId: string): void {
  safeSessionStorage.setItem(rememberedKeyOf(spaceId), mailboxId);
}

const rememberedKeyOf = (spaceId: string) => REMEMBERED_KEY_PREFIX + (spaceId || 'default');

function isSameContext(one: AgentMailboxContext | null, other: AgentMailboxContext | null): boolean {
  if (!one || !other) return one === other;
  return one.spaceId === other.spaceId && COMPARED_FIELDS.every((field) => one.mailbox[field] === other.mailbox[field]);
}
