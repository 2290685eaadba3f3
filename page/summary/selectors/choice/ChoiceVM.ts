import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ChatCandidate } from '../../service/records';
import type { ChoiceRow } from './chatRows';

/** One opening of a selector: a list in several tabs that is searched by name, and what is chosen so far. */
export abstract class ChoiceVM<Tab extends string> extends ProviderListener {
  readonly maxSelect: number;
  /** In the order in which they were chosen. Some may not be on offer. */
  chosen: readonly ChatCandidate[];
  status: 'loading' | 'ready' | 'failed' = 'loading';
  tab: Tab;
  keyword = '';
  rows: readonly ChoiceRow[] = [];

  constructor({ chosen, maxSelect, tab }: { chosen: readonly ChatCandidate[]; maxSelect: number; tab: Tab }) {
    super();
    this.chosen = chosen;
    this.maxSelect = maxSelect;
    this.tab = tab;
  }

  abstract readonly tabs: readonly Tab[];

  abstract readonly load: () => void;

  protected abstract listRows(): ChoiceRow[];

  override didMount(): void {
    this.load();
  }

  get isFull(): boolean {
    return this.chosen.length >= this.maxSelect;
  }

  isChosen({ chat_id }: ChatCandidate): boolean {
    return this.chosen.some((chat) => chat.chat_id === chat_id);
  }

  readonly selectTab = (tab: Tab): void => {
    this.tab = tab;
    this.refresh();
  };

  readonly search = (keyword: string): void => {
    this.keyword = keyword;
    this.refresh();
  };

  readonly toggle = (chat: ChatCandidate): void => {
    if (this.isChosen(chat)) {
      this.chosen = this.chosen.filter(({ chat_id }) => chat_id !== chat.chat_id);
    } else if (!this.isFull) {
      this.chosen = [...this.chosen, chat];
      this.onChosen();
    }
    this.notifyListener();
  };

  protected onChosen(): void {}

  /** Lists anew what the tab and the keyword ask for. */
  protected refresh(): void {
    this.rows = this.listRows();
    this.notifyListener();
  }
}
