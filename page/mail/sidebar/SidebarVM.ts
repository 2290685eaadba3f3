/*
 * Turns clicks in the mail menu into moves of the right pane and remembers which entry to mark.
 * The mark also follows events from the bus, so moves that begin elsewhere show up here. While the
 * mail menu is active, the left column gets a fixed width.
 */
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { rightPane } from '@/framework/leaving/places';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { findMailbox, inferMailboxRole } from '../folderRoles';
import type { AgentMailbox, Mailbox } from '../gateway/records';
import { requestAgentMailboxSwitch } from '../mailboxContext';
import { isMailPageOpen, keepInStep, openInbox, openManagement, openRecords } from '../rightPane';
import type { NavigationVM } from './NavigationVM';

const SIDEBAR_WIDTH = 250;

const isMailMenu = () => ZERuv.currentMenuId === 'mail';

/** Leads the right pane, and knows what stands in it. */
export class SidebarVM extends ProviderListener {
  /** The right pane shows the management of the agent mailboxes, and no folder. */
  managing = false;

  readonly #navigation: NavigationVM;
  /**
   * Empty stands for the default folder: the inbox, or the first folder if there is no inbox. With
   * no folders at all the name is undefined.
   */
  #folderName = '';
  #removals: (() => void)[] = [];

  constructor(navigation: NavigationVM) {
    super();
    this.#navigation = navigation;
  }

  /** The name of the folder that the right pane shows. */
  get folderName(): string | undefined {
    const folders = this.#navigation.mailboxes;
    return this.#folderName || (findMailbox(folders, 'inbox') ?? folders[0])?.name;
  }

  override didMount(): void {
    this.#removals = [
      subscribeBus('mail-folder-shown', (name) => this.#mark(name)),
      subscribeBus('mail-open-inbox', () => this.#mark('')),
      subscribeBus('mail-open-management', () => this.#mark(this.#folderName, true)),
      subscribeSpaceEntered(() => isMailMenu() && openInbox()),
      subscribeBus('vz:active-menu-changed', () => this.#adaptWindow()),
    ];
    // No menu change may follow the mounting, so the width is set once right away.
    this.#adaptWindow();
  }

  override didUnMount(): void {
    for (const remove of this.#removals) remove();
    // The column outlives this menu, so the width must be given back here.
    imposeLeftWidth(null);
  }

  readonly selectFolder = (folder: Mailbox): void => {
    // Mark and opening go in as one callback, so the mark moves only together with the pane.
    rightPane.leave(() => {
      this.#mark(folder.name);
      openRecords({ initialRole: inferMailboxRole(folder), initialMailbox: folder.name });
    });
  };

  readonly selectAgentMailbox = (mailbox: AgentMailbox): void => {
    // The selection is not touched here; the navigation learns of the new mailbox from the
    // context.
    requestAgentMailboxSwitch({ spaceId: ZERuv.shared.currentSpaceId, mailbox }, openInbox);
  };

  readonly manage = (): void => {
    // The entry is not marked here but when the event for opened management arrives, which also
    // keeps the folder's name.
    rightPane.leave(openManagement);
  };

  readonly compose = (): void => {
    if (!this.#navigation.selected) return;
    // An open mail page gets an event. During management, or with no such page, the records are
    // opened with the wish to compose.
    if (isMailPageOpen() && !this.managing) ZERuv.mittBus.emit('mail-compose');
    else openRecords({ initialMailbox: this.folderName, initialCompose: true });
  };

  #mark(folderName: string, managing = false): void {
    // Management is unmarked unless the caller says otherwise, so showing a folder ends it.
    this.#folderName = folderName;
    this.managing = managing;
    this.notifyListener();
  }

  #adaptWindow(): void {
    // Another active menu gets null, and so the user's own width.
    imposeLeftWidth(isMailMenu() ? SIDEBAR_WIDTH : null);
    keepInStep(isMailMenu());
  }
}

/** Null gives the column back the width that the user chose. */
function imposeLeftWidth(width: number | null): void {
  window.dispatchEvent(new CustomEvent('vz:layout-left-width', { detail: { width } }));
}
