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
  #stopConfig?: () => void;

  constructor(channel: Channel | undefined) {
    super();
    this.chats = channel ? [channelToChatCandidate(channel)] : [];
  }

  override didMount(): void {
    this.#stopConfig = ZERuv.remoteConfig.addConfigChangeListener(() => {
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

  readonly open = (dialog: SourceKind): void => this.#change({ dialog });

  readonly close = (): void => this.#change({ dialog: undefined });

  readonly chooseChats = (chats: ChatCandidate[]): void => {
    const isChoice = shouldApplySourceSelection(this.chats, chats);
    this.#change({ dialog: undefined, ...(isChoice && { chats, documents: [] }) });
  };

  readonly chooseDocuments = (documents: ChosenDocument[]): void => {
    const isChoice = shouldApplySourceSelection(this.documents, documents);
    this.#change({ dialog: undefined, ...(isChoice && { documents, chats: [], members: [] }) });
  };

  readonly chooseMembers = (members: MemberCandidate[]): void => this.#change({ dialog: undefined, members });

  readonly removeChat = (id: string): void =>
    this.#change({ chats: this.chats.filter(({ chat_id }) => chat_id !== id) });

  readonly removeDocument = (id: string): void =>
    this.#change({ documents: this.documents.filter(({ docId }) => docId !== id) });

  readonly removeMember = (id: string): void => this.#change({ members: this.members.filter(({ uid }) => uid !== id) });

  #change(change: Partial<ChosenSources> & { dialog?: SourceKind }): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
