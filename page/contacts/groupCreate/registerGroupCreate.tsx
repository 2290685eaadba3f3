import { ZERuv } from '@/framework/app/ZERuv';
import { createOverlay, type Overlay } from '@/framework/controls/overlays';
import { lateDialog } from '@/framework/late/lateDialog';
import type { GroupCreateOptions } from './GroupCreateVM';

const GroupCreateDialog = lateDialog(() => import('./GroupCreateDialog').then((m) => m.GroupCreateDialog));

let shown: Overlay | undefined;

function openDialog(options: Omit<GroupCreateOptions, 'onClose'>): void {
  // A second click can come while the dialog's code is on its way.
  shown?.close();
  shown = createOverlay();
  shown.show(<GroupCreateDialog {...options} onClose={shown.close} />);
}

/** The ways to a new group and to more members. */
export function registerGroupCreate(): void {
  ZERuv.endpoints.registerOrganizationalLayer('contacts.organizational.layer', (options) =>
    openDialog({ ...options, action: 'createGroup' }),
  );
  ZERuv.endpoints.registerOrganizationalTool('contacts.organizational.group.add', ({ channel, render }) =>
    render(() => openDialog({ channel, action: 'addMember' })),
  );
  // Its first letters would be missing from the group's name while the code is on its way.
  GroupCreateDialog.code.fetchAhead();
}
