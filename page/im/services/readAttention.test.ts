// @vitest-environment node
import { expect, it, vi } from 'vitest';
import {
  isImReadAttentionAllowed,
  isSameMessageAttentionSession,
  shouldMarkConversationRead,
  subscribeImReadAttention,
} from './readAttention';

it('marks read only while every sign of attention is there', () => {
  const attentive = {
    chatModuleActive: true,
    documentVisible: true,
    windowFocused: true,
    currentConversation: true,
    newMessageVisible: true,
  };
  expect(shouldMarkConversationRead(attentive)).toBe(true);
  // Switches off one sign at a time and keeps those without which reading would still be allowed.
  // None may remain.
  expect(Object.keys(attentive).filter((sign) => shouldMarkConversationRead({ ...attentive, [sign]: false }))).toEqual(
    [],
  );
});

it('takes another account, space or login for another session', () => {
  const session = { accountId: 'ann', spaceId: 'acme', loginToken: 'one' };
  // Replaces one field of the session. A field that the comparison doesn't know is merely added,
  // so "unrelated" is the only one that leaves the session the same.
  const isSameWith = (field: string) => isSameMessageAttentionSession(session, { ...session, [field]: 'other' });
  expect([...Object.keys(session), 'unrelated'].filter(isSameWith)).toEqual(['unrelated']);
});

it('allows reading unless a gate forbids it', () => {
  const gate = { allowed: false, listeners: new Set<() => void>() };
  // Without a gate reading is allowed. With one, its `allowed` decides.
  expect([isImReadAttentionAllowed(), isImReadAttentionAllowed(gate)]).toEqual([true, false]);
  // The listener must be in the gate's set until `stop` is called, and gone afterwards, or a
  // closed view would still be notified.
  const stop = subscribeImReadAttention(vi.fn(), gate);
  expect(gate.listeners.size).toBe(1);
  stop();
  expect(gate.listeners.size).toBe(0);
});
