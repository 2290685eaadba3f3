import { subscribeBus } from '@/framework/app/bus';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** The user has asked for it, or a draft has become another one: whoever shows mail loads anew, with a spinner. */
    'mail-refresh': undefined;
    /** Mail or mailboxes may have changed, here or elsewhere. Whoever shows them loads anew, without a spinner. */
    'mail-changed': undefined;
    /** The counts of the folders have changed. They load anew without a spinner. */
    'mail-navigation-refresh': undefined;
    /** The records list opens this folder, or a new message. */
    'mail-open-sent': undefined;
    'mail-open-drafts': undefined;
    'mail-compose': undefined;
    /** The right pane shows the inbox now, so the sidebar marks it. */
    'mail-open-inbox': undefined;
    /** It shows the management of the agent mailboxes now. */
    'mail-open-management': undefined;
    /** A records list shows the folder of this name. */
    'mail-folder-shown': string;
  }
}

/** For all that shows mail, so that the sidebar, the list and the reader load anew together. Answers how to stop. */
export function followMail(shown: { reload(): void; renew(): void }): () => void {
  const stops = [subscribeBus('mail-refresh', () => shown.reload()), subscribeBus('mail-changed', () => shown.renew())];
  return () => {
    for (const stop of stops) stop();
  };
}
