import { useMemo } from 'react';
import { type SearchItem, searchItemKey } from '../service/searchRecords';
import { ResultList, type ResultListProps } from '../workspace/ResultList';
import { MediaThumb } from './MediaThumb';
import { type MonthBlock, monthBlocks } from './monthBlocks';

interface MediaResultGridProps extends Pick<ResultListProps<MonthBlock>, 'label' | 'onNearEnd' | 'footer'> {
  items: readonly SearchItem[];
  onPreviewMedia?(item: SearchItem): void;
  onLocate(item: SearchItem): void;
}

export function MediaResultGrid({ items, onPreviewMedia, onLocate, ...list }: MediaResultGridProps) {
  const blocks = useMemo(() => monthBlocks(items), [items]);
  return (
    <ResultList {...list} rows={blocks} rowHeight={432} keyOf={(block) => block.key}>
      {(block) => (
        <div className="vz-search-month">
          {block.heading && <h3 className="vz-search-month__heading">{block.heading}</h3>}
          {block.items.map((item) => (
            <MediaThumb key={searchItemKey(item)} item={item} onPreviewMedia={onPreviewMedia} onLocate={onLocate} />
          ))}
        </div>
      )}
    </ResultList>
  );
}
