import type { ContextMenuItem } from '@/framework/controls/contextMenu/ContextMenus';
import type { MessageContextMenuItem } from '@/framework/registry/endpointCommon';

const GROUP_ORDER = ['processing', 'control', 'derived'] as const;

const ACTION_ORDER = [
  'reply',
  'copy',
  'copyImage',
  'addSticker',
  'reaction',
  'forward',
  'multiSelect',
  'revoke',
  'createThread',
  'saveDrive',
  'viewDrive',
  'saveAs',
];

/** An older drive component registers it beside the client's own entry. */
const LEGACY_DRIVE_ACTION_KEY = 'contextmenus.driveSave';

/** The entries of a message's menu in their fixed order, with a line between the groups. */
export function buildGroupedMessageContextMenus(entries: readonly MessageContextMenuItem[]): ContextMenuItem[] {
  const ordered = entries
    .filter(({ actionKey }) => actionKey !== LEGACY_DRIVE_ACTION_KEY)
    .sort((a, b) => actionOrder(a) - actionOrder(b));
  return GROUP_ORDER.map((name) => ordered.filter(({ group = 'processing' }) => group === name))
    .filter((group) => group.length > 0)
    .flatMap((group, place): ContextMenuItem[] => (place === 0 ? group : [{ separator: true }, ...group]));
}

function actionOrder({ actionKey = '' }: MessageContextMenuItem): number {
  const place = ACTION_ORDER.indexOf(actionKey);
  return place < 0 ? ACTION_ORDER.length : place;
}
