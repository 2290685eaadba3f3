// @vitest-environment node
import { expect, it } from 'vitest';
import type { MessageContextMenuItem } from '@/framework/registry/endpointCommon';
import { buildGroupedMessageContextMenus } from './groupedMenus';

/**
 * An entry without a group falls to `processing`, the builder's default.
 */
const entry = (actionKey: string, group?: MessageContextMenuItem['group']) => ({ title: '', actionKey, group });

// The second case loses its legacy drive entry, and with one group left has no line. In the last,
// `z` and `a` have no fixed place: they come after the known actions, in the order given.
it.each([
  [[], ''],
  [
    [entry('saveAs', 'derived'), entry('contextmenus.driveSave'), entry('createThread', 'derived')],
    'createThread saveAs',
  ],
  [[entry('saveAs', 'derived'), entry('z'), entry('a'), entry('copy'), entry('reply')], 'reply copy z a | saveAs'],
])('orders the entries of a message’s menu, and parts only groups that have some', (entries, expected) => {
  const items = buildGroupedMessageContextMenus(entries);
  expect(items.map(({ separator, actionKey }) => (separator ? '|' : actionKey)).join(' ')).toBe(expected);
});
