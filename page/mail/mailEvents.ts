declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Mail or mailboxes have changed by the user's hand: whoever shows them loads anew, with a spinner. */
    'mail-refresh': undefined;
    /** The gateway has told of a change in the mailbox. Whoever shows its mail loads it anew, without a spinner. */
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

export {};
