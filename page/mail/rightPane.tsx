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
/** The page of the mail menu that stands in the right pane, or is about to. */
let current: number | undefined;

/** Puts a page of the mail menu into the right pane. It starts afresh, even in the place of one of its kind. */
function openMailPage(page: ReactNode): void {
  current = ++opened;
  ZERuv.routeRight.replaceToRoot(
    <MailPage key={current} number={current}>
      {page}
    </MailPage>,
  );
}

/** Opens a folder of the selected agent mailbox, the inbox by default. */
export function openRecords(props: ComponentProps<typeof MailRecordsFeature> = {}): void {
  openMailPage(<MailRecordsFeature {...props} />);
}

/** Opens the page on which the agent mailboxes of the space are made and connected. */
export function openManagement(): void {
  openMailPage(<MailAddressManagementFeature openRecords={() => openRecords()} />);
}

/**
 * The browser's back and forward buttons change the menu, but not the right pane. So this fills it when they lead to
 * the mail menu, and empties it when they lead away.
 */
export function keepInStep(isMailMenu: boolean): void {
  if (isMailMenu && !current) openRecords();
  // What the other menu has put there takes this page away in a moment.
  if (!isMailMenu) queueMicrotask(() => current && ZERuv.routeRight.popToRoot());
}

function MailPage({ number, children }: { number: number; children: ReactNode }) {
  useLayoutEffect(() => {
    current = number;
    return () => {
      if (current === number) current = undefined;
    };
  }, [number]);
  return children;
}
