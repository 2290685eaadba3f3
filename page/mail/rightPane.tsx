import { type ComponentProps, type ReactNode, useLayoutEffect } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';

const MailRecordsFeature = lateView(() =>
  import('./records/MailRecordsFeature').then((code) => code.MailRecordsFeature),
);
const MailAddressManagementFeature = lateView(() =>
  import('./manage/MailAddressManagementFeature').then((code) => code.MailAddressManagementFeature),
);

let opened = 0;
/** The number of the page of the mail menu that stands in the right pane. */
let standing: number | undefined;

/** Puts a page of the mail menu into the right pane. It starts afresh, even in the place of one of its kind. */
function openMailPage(page: ReactNode): void {
  opened++;
  ZERuv.routeRight.replaceToRoot(
    <MailPage key={opened} number={opened}>
      {page}
    </MailPage>,
  );
}

/** Opens a folder of the selected agent mailbox, the inbox by default. */
export function openRecords(props: Omit<ComponentProps<typeof MailRecordsFeature>, 'openManagement'> = {}): void {
  openMailPage(<MailRecordsFeature {...props} openManagement={openManagement} />);
}

/** Opens the page on which the agent mailboxes of the space are made and connected. */
export function openManagement(): void {
  openMailPage(<MailAddressManagementFeature openRecords={() => openRecords()} />);
  ZERuv.mittBus.emit('mail-open-management');
}

/** In a narrow window the user can close the page, which covers the sidebar there. */
export function isMailPageOpen(): boolean {
  return standing !== undefined;
}

/**
 * The browser's back and forward buttons change the menu, but not the right pane. So this fills it when they lead to
 * the mail menu, and empties it when they lead away. Other menus do the same at the same moment, in any order.
 */
export function keepInStep(isMailMenu: boolean): void {
  const openedBefore = opened;
  if (isMailMenu) queueMicrotask(() => standing || opened > openedBefore || openRecords());
  // By then a page that another menu has put there has taken this one's place.
  else setTimeout(() => standing && ZERuv.routeRight.popToRoot());
}

function MailPage({ number, children }: { number: number; children: ReactNode }) {
  useLayoutEffect(() => {
    standing = number;
    return () => {
      if (standing === number) standing = undefined;
    };
  }, [number]);
  return children;
}
