import { ProviderListener } from '@/framework/viewModel/providerListener';
import { SearchPager } from '@/search/workspace/SearchPager';
import type { ChosenDocument, DocSearchItem } from './documentRecords';
import { type DocumentListSource, listDocuments } from './documentSource';

const QUIET_MS = 250;

/** One opening of the selector. */
export class DocumentChoiceVM extends ProviderListener {
  readonly maxSelect: number;
  readonly pager = new SearchPager<DocSearchItem>(({ docId }) => docId, QUIET_MS);
  source: DocumentListSource = 'recent';
  keyword = '';
  chosen: readonly ChosenDocument[];

  constructor(chosen: readonly ChosenDocument[], maxSelect: number) {
    super();
    this.chosen = chosen;
    this.maxSelect = maxSelect;
    this.pager.addListener(() => this.notifyListener());
  }

  override didMount(): void {
    this.#search();
  }

  override didUnMount(): void {
    this.pager.stop();
  }

  get isFull(): boolean {
    return this.chosen.length >= this.maxSelect;
  }

  isChosen({ docId }: ChosenDocument): boolean {
    return this.chosen.some((document) => document.docId === docId);
  }

  readonly selectSource = (source: DocumentListSource): void => {
    if (source === this.source) return;
    this.source = source;
    this.#search();
  };

  readonly search = (keyword: string): void => {
    this.keyword = keyword;
    this.#search();
  };

  readonly toggle = (document: ChosenDocument): void => {
    if (this.isChosen(document)) this.chosen = this.chosen.filter(({ docId }) => docId !== document.docId);
    else if (!this.isFull) this.chosen = [...this.chosen, document];
    this.notifyListener();
  };

  #search(): void {
    const { source, keyword } = this;
    this.pager.start((cursor) => listDocuments(source, keyword, cursor));
  }
}
