/*
 * Holds the state of the document dialog: the source, the typed words, the pages found and,
 * through the base class, the chosen documents. A change of source or words starts the pager anew,
 * and its news goes on to this object's own listeners.
 */
import { SearchPager } from '@/search/workspace/SearchPager';
import { SelectionVM } from '../choice/SelectionVM';
import type { ChosenDocument, DocSearchItem } from './documentRecords';
import { type DocumentListSource, listDocuments } from './documentSource';

const QUIET_MS = 250;

export class DocumentChoiceVM extends SelectionVM<ChosenDocument> {
  readonly pager = new SearchPager<DocSearchItem>(({ docId }) => docId, QUIET_MS);
  source: DocumentListSource = 'recent';
  keyword = '';

  constructor(chosen: readonly ChosenDocument[], maxSelect: number) {
    super(chosen, maxSelect);
    this.pager.addListener(() => this.notifyListener());
  }

  override didMount(): void {
    this.#search();
  }

  override didUnMount(): void {
    this.pager.stop();
  }

  protected override idOf({ docId }: ChosenDocument): string {
    return docId;
  }

  readonly selectSource = (source: DocumentListSource): void => {
    // Choosing the current source again must not throw away the pages already found.
    if (source === this.source) return;
    this.source = source;
    this.#search();
  };

  readonly search = (keyword: string): void => {
    this.keyword = keyword;
    this.#search();
  };

  #search(): void {
    // Both values are copied first, so that the later pages of a run are asked for with the words
    // and source it began with, even when the fields have changed since.
    const { source, keyword } = this;
    this.pager.start((cursor) => listDocuments(source, keyword, cursor));
  }
}
