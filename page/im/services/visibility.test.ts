import { afterEach, expect, it } from 'vitest';
import { stackDialog } from '@/framework/controls/dialogStack';
import { isConversationChannelVisible, isMessageElementVisible } from './visibility';

afterEach(() => document.body.replaceChildren());

function place(parent: Element, top: number, height: number, attributes: Record<string, string>): HTMLElement {
  const element = parent.appendChild(document.createElement('div'));
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  element.getBoundingClientRect = () => new DOMRect(0, top, 300, height);
  return element;
}

function messageArea(channelId: string, top: number, parent: Element = document.body) {
  const area = place(parent, top, 200, {
    id: `viewport-${channelId}`,
    'data-conversation-channel-id': channelId,
    'data-conversation-channel-type': '2',
  });
  const addRow = (seq: number, rowTop: number) => place(area, rowTop, 40, { 'data-message-seq': String(seq) });
  return { area, addRow, scope: { channelId, channelType: 2 } };
}

it.each([
  ['inside its area', 100, 150, true],
  ['one pixel into its area', 100, 61, true],
  ['scrolled out of its area', 100, 60, false],
  ['in its area, but above the window', -100, -40, false],
])('sees a row %s: %i, %i, %s', (_, areaTop, rowTop, visible) => {
  const { addRow, scope } = messageArea('a"]b', areaTop);
  addRow(7, rowTop);
  expect([isMessageElementVisible(7), isMessageElementVisible(7, document, scope)]).toEqual([visible, visible]);
});

it("doesn't take another conversation's row or area for the one that is meant", () => {
  const group = messageArea('design', 100);
  const thread = messageArea('thread', 100, group.area);
  thread.addRow(7, 150);
  expect(isMessageElementVisible(7, document, group.scope)).toBe(false);
  expect(isConversationChannelVisible({ ...group.scope, viewport: thread.area })).toBe(false);
  expect(isConversationChannelVisible({ ...group.scope, channelType: 1 })).toBe(false);
});

it('sees a message whose run of replies is folded into one card', () => {
  const { area, scope } = messageArea('design', 100);
  place(area, 150, 40, { 'data-message-seqs': '11 12' });
  expect([1, 11, 12].map((seq) => isMessageElementVisible(seq, document, scope))).toEqual([false, true, true]);
});

it('sees nothing under a dialog or another page, but what the dialog itself shows', () => {
  const { area, addRow, scope } = messageArea('design', 100);
  addRow(7, 150);
  const isSeen = () => [isConversationChannelVisible(scope), isMessageElementVisible(7)];
  const dialog = document.createElement('dialog');
  const close = stackDialog(dialog);
  expect(isSeen()).toEqual([false, false]);
  dialog.append(area);
  expect(isSeen()).toEqual([true, true]);
  document.body.append(area);
  close();
  expect(isSeen()).toEqual([true, true]);
  document.body.inert = true;
  expect(isSeen()).toEqual([false, false]);
  document.body.inert = false;
});

it('sees nothing in a hidden or detached area', () => {
  const page = place(document.body, 0, 500, {});
  const { area, scope } = messageArea('design', 100, page);
  expect(isConversationChannelVisible(scope)).toBe(true);
  page.style.visibility = 'collapse';
  expect(isConversationChannelVisible(scope)).toBe(false);
  area.remove();
  expect(isConversationChannelVisible({ ...scope, viewport: area })).toBe(false);
});
