/*
 * Keeps the chosen chats, documents and members together with the one dialog that may be open.
 * Choosing and removing go through #choose, which stores the change, tells the owner through
 * onChoice and then closes the dialog, which notifies the listeners. Chats and documents exclude
 * each other, and members go only with chats. While mounted it also follows the remote
 * configuration, which can switch documents off.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Channel } from '@/imClient/records';
import { channelToChatCandidate } from '../port/chatCandidate';
import type { MemberCandidate } from '../selectors/ChatSelectorModal';
import type { ChosenDocument } from '../selectors/documents/documentRecords';
import type { ChatCandidate } from '../service/records';
import { shouldApplySourceSelection } from '../service/sources';
import type { ChosenSources } from './createBody';

type SourceKind = 'chats' | 'documents' | 'members';

/** What a new summary reads and who takes part, and which dialog for choosing them is open. */
export class SourceChoice extends ProviderListener implements ChosenSources {
  chats: readonly ChatCandidate[];
  documents: readonly ChosenDocument[] = [];
  members: readonly MemberCandidate[] = [];
  dialog?: SourceKind;
  readonly #onChoice: () => void;
  #stopConfig?: () => void;

  constructor(channel: Channel | undefined, onChoice: () => void) {
    super();
    this.#onChoice = onChoice;
    // Inside a conversation, that conversation is the first source.
    this.chats = channel ? [channelToChatCandidate(channel)] : [];
  }

  /** Goes on with what was chosen earlier. */
  restore(chosen: Partial<ChosenSources>): void {
    // Lists missing from chosen stay as they are, so the conversation's chat survives if nothing
    // was kept. The owner isn't told through onChoice, since it is the one that supplies the
    // values.
    Object.assign(this, chosen);
    this.notifyListener();
  }

  override didMount(): void {
    this.#stopConfig = ZERuv.remoteConfig.addConfigChangeListener(() => {
      // The document dialog must not stay open once documents are off. Listeners are notified in
      // any case, because canUseDocuments is computed from the configuration and has no field of
      // its own that changes.
      if (this.dialog === 'documents' && !this.canUseDocuments) this.dialog = undefined;
      this.notifyListener();
    });
  }

  override didUnMount(): void {
    this.#stopConfig?.();
  }

  /** Documents chosen before they were switched off stay until the user removes them. */
  get canUseDocuments(): boolean {
    const { docsOn, docsSearchOn } = ZERuv.remoteConfig;
    return docsOn && docsSearchOn;
  }

  readonly open = (dialog: SourceKind): void => this.#show(dialog);

  readonly close = (): void => this.#show(undefined);

  readonly chooseChats = (chats: ChatCandidate[]): void => {
    // New chats push out the documents but leave the members. In chooseDocuments both chats and
    // members go.
    if (shouldApplySourceSelection(this.chats, chats)) this.#choose({ chats, documents: [] });
    else this.close();
  };

  readonly chooseDocuments = (documents: ChosenDocument[]): void => {
    if (shouldApplySourceSelection(this.documents, documents)) this.#choose({ documents, chats: [], members: [] });
    else this.close();
  };

  readonly chooseMembers = (members: MemberCandidate[]): void => this.#choose({ members });

  readonly removeChat = (id: string): void =>
    this.#choose({ chats: this.chats.filter(({ chat_id }) => chat_id !== id) });

  readonly removeDocument = (id: string): void =>
    this.#choose({ documents: this.documents.filter(({ docId }) => docId !== id) });

  readonly removeMember = (id: string): void => this.#choose({ members: this.members.filter(({ uid }) => uid !== id) });

  #choose(change: Partial<ChosenSources>): void {
    Object.assign(this, change);
    // Comes after the assignment, because the owner reads the new lists from this object to store
    // them.
    this.#onChoice();
    this.close();
  }

  #show(dialog: SourceKind | undefined): void {
    this.dialog = dialog;
    this.notifyListener();
  }
}
