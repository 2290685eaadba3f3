import { type ListSummariesQuery, listSummaries } from '../../service/calls/tasks';
import type { SummaryTaskList } from '../../service/records';

const MAX_PAGE_SIZE = 100;
const MAX_PREFIX_ATTEMPTS = 3;

/** The list kept changing while its pages were read. */
export class SummaryPaginationDriftError extends Error {
  override readonly name = 'SummaryPaginationDriftError';

  constructor() {
    super('Summary pagination changed during refresh');
  }
}

type ListQuery = Omit<ListSummariesQuery, 'page' | 'page_size'>;

/** The first rows of a list as it stands at one moment, or nothing once the answer isn't wanted any more. */
export async function fetchSummaryListPrefix(
  query: ListQuery,
  rows: number,
  isWanted: () => boolean,
): Promise<SummaryTaskList | undefined> {
  for (let attempt = 1; attempt <= MAX_PREFIX_ATTEMPTS; attempt++) {
    const pages: SummaryTaskList[] = [];
    const wanted = () => Math.min(rows, pages[0]?.total ?? rows);
    while (pages.length * MAX_PAGE_SIZE < wanted()) {
      const page = await listSummaries({ ...query, page: pages.length + 1, page_size: MAX_PAGE_SIZE });
      if (!isWanted()) return undefined;
      pages.push(page);
    }
    const [first] = pages;
    const items = pages.flatMap((page) => page.items).slice(0, wanted());
    const isWhole = new Set(items.map(({ task_id }) => task_id)).size === wanted();
    if (first && isWhole && pages.every(({ total }) => total === first.total)) return { ...first, items };
  }
  throw new SummaryPaginationDriftError();
}
