import type { ChatCandidate } from '../../service/records';
import { knownChatName } from '../knownNames';
import type { ChoiceRow } from './chatRows';
import { SelectionVM } from './SelectionVM';

/** A selector of chats or people: a list in several tabs that is searched by name. */
export abstract class ChoiceVM<Tab extends string> extends SelectionVM<ChatCandidate> {
  status: 'loading' | 'ready' | 'failed' = 'loading';
  tab: Tab;
  keyword = '';
  rows: readonly ChoiceRow[] = [];

  constructor({ chosen, maxSelect, tab }: { chosen: readonly ChatCandidate[]; maxSelect: number; tab: Tab }) {
    super(chosen, maxSelect);
    this.tab = tab;
  }

  abstract readonly tabs: readonly Tab[];

  abstract readonly load: () => void;

  protected abstract listRows(): ChoiceRow[];

  override didMount(): void {
    this.load();
  }

  /** As the viewer knows it. */
  nameOf(chat: ChatCandidate): string {
    return knownChatName(chat);
  }

  protected override idOf({ chat_id }: ChatCandidate): string {
    return chat_id;
  }

  readonly selectTab = (tab: Tab): void => {
    this.tab = tab;
    this.refresh();
  };

  readonly search = (keyword: string): void => {
    this.keyword = keyword;
    this.refresh();
  };

  /** Lists anew what the tab and the keyword ask for. */
  protected refresh(): void {
    this.rows = this.listRows();
    this.notifyListener();
  }
}
