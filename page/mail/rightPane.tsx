import type { ComponentProps } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import { MenuPane } from '@/framework/navigation/MenuPane';

const MailRecordsFeature = lateView(() =>
  import('./records/MailRecordsFeature').then((code) => code.MailRecordsFeature),
);
const MailAddressManagementFeature = lateView(() =>
  import('./manage/MailAddressManagementFeature').then((code) => code.MailAddressManagementFeature),
);

const pane = new MenuPane();

/** Opens a folder of the selected agent mailbox, the inbox by default. */
export function openRecords(props: Omit<ComponentProps<typeof MailRecordsFeature>, 'openManagement'> = {}): void {
  pane.put(<MailRecordsFeature {...props} openManagement={openManagement} />);
}

/** Opens the inbox, whichever folder or page was there. */
export function openInbox(): void {
  openRecords();
  ZERuv.mittBus.emit('mail-open-inbox');
}

/** Opens the page on which the agent mailboxes of the space are made and connected. */
export function openManagement(): void {
  pane.put(<MailAddressManagementFeature openInbox={openInbox} />);
  ZERuv.mittBus.emit('mail-open-management');
}

/** In a narrow window the user can close the page, which covers the sidebar there. Without its code it hears nothing. */
export function isMailPageOpen(): boolean {
  return pane.isFilled && MailRecordsFeature.code.current !== undefined;
}

export function keepInStep(isMailMenu: boolean): void {
  pane.keepInStep(isMailMenu, openInbox);
}
