import { monthLabel } from '../service/searchDates';
import type { SearchItem } from '../service/searchRecords';

/** Fills whole lines of one, two, three or four tiles, so that blocks join without a gap at every width. */
const TILES_IN_BLOCK = 12;

export interface MonthBlock {
  key: string;
  /** The month, on its first block. */
  heading?: string;
  items: SearchItem[];
}

/** Pictures and videos by month, in the order of each month's first one, cut into blocks that a long list can skip. */
export function monthBlocks(items: readonly SearchItem[]): MonthBlock[] {
  const months = new Map<string, MonthBlock[]>();
  for (const item of items) {
    const month = item.media?.monthBucket || monthLabel(item.timestamp);
    const blocks = months.get(month) ?? [];
    months.set(month, blocks);
    const last = blocks.at(-1);
    if (last && last.items.length < TILES_IN_BLOCK) last.items.push(item);
    else blocks.push({ key: `${month}/${blocks.length}`, heading: last ? undefined : month, items: [item] });
  }
  return [...months.values()].flat();
}
