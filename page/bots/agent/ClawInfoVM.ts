import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { JsonObject } from '@/imClient/frames';
import { AgentCardFailure, AgentCardService } from './agentCardService';
import { buildFileGroups, type FileContent, type FileGroup, toFileContent } from './coreFiles';

type Tab = 'overview' | 'session' | 'files';

/** The report of one bot's agent, and the one of its files that is being read. */
export class ClawInfoVM extends ProviderListener {
  tab: Tab = 'overview';
  /** While it loads there is neither a card nor a failure. */
  card?: JsonObject;
  failure?: string;
  fileGroups: FileGroup[] = [];
  selectedPath = '';
  /** Absent while it loads. */
  file?: FileContent;

  readonly #botId: string;
  readonly #service: typeof AgentCardService;
  readonly #latestCard = new LatestAnswer();
  readonly #latestFile = new LatestAnswer();

  constructor(botId: string, service = AgentCardService) {
    super();
    this.#botId = botId;
    this.#service = service;
  }

  override didMount(): void {
    this.load();
  }

  override didUnMount(): void {
    this.#latestCard.drop();
    this.#latestFile.drop();
  }

  override renew(): void {
    if (this.failure) this.load();
  }

  readonly load = (): void => {
    this.#set({ card: undefined, failure: undefined });
    void this.#latestCard.run(
      () => this.#service.getAgentCard(this.#botId),
      (card) => {
        this.#set({ card, fileGroups: buildFileGroups(card) });
        if (this.tab === 'files') this.#openFirstFile();
      },
      (error) => {
        if (this.tab === 'files') console.error('Failed to load file groups:', error);
        this.#set({ failure: error instanceof AgentCardFailure ? error.message : t('base.claw.loadFailed') });
      },
    );
  };

  readonly selectTab = (tab: Tab): void => {
    if (tab === this.tab) return;
    this.#set({ tab });
    if (tab !== 'files') return;
    if (this.failure) this.load();
    else this.#openFirstFile();
  };

  /** Also fetches the open file again, which is how a failed one is retried. */
  openFile(path: string): void {
    this.#set({ selectedPath: path, file: undefined });
    void this.#latestFile.run(
      () => this.#service.getFileData(this.#botId, path),
      (record) => this.#set({ file: toFileContent(record) }),
      (error) => {
        console.error('Failed to fetch file:', error);
        this.#set({ file: toFileContent({ file_name: path, content: t('base.fileViewer.loadFailedContent') }) });
      },
    );
  }

  #openFirstFile(): void {
    const first = this.fileGroups[0]?.files[0];
    if (first?.name) this.openFile(first.name);
  }

  #set(change: Partial<Pick<ClawInfoVM, 'tab' | 'card' | 'failure' | 'fileGroups' | 'selectedPath' | 'file'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
