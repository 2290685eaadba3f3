/*
 * Searches the drive by keyword and lists the hits with a footer that tells how the list stands.
 * An effect starts and stops the pager as the inputs change, and rendering reads the pager's
 * state. The footer is worked out here because the drive can report that it left hits out.
 */
import { memo, useLayoutEffect } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { GlobalSearchDataSource } from '../service/dataSources';
import type { DriveSearchHit } from '../service/searchRecords';
import { PagedResults } from '../workspace/PagedResults';
import { ResultList } from '../workspace/ResultList';
import { ListFooter, SearchEmpty } from '../workspace/SearchStates';
import { DrivePager, driveHitKey } from './DrivePager';
import { DriveSearchResultItem } from './documentRows';

interface PanelProps {
  keyword: string;
  dataSource: GlobalSearchDataSource;
  isActive: boolean;
  onOpenDriveHit?(hit: DriveSearchHit): void;
}

export const DriveSearchPanel = memo(function DriveSearchPanel(props: PanelProps) {
  const { dataSource, isActive, onOpenDriveHit } = props;
  const { t } = useI18n();
  const keyword = props.keyword.trim();
  // One pager serves all keywords; the effect below gives it each new query.
  const pager = useViewModel(() => new DrivePager());

  useLayoutEffect(() => {
    if (!isActive || !keyword) return;
    pager.find(keyword, dataSource);
    // Runs before the next find and when the tab is hidden or unmounted. It also aborts the
    // request that is under way.
    return () => pager.stop();
  }, [pager, keyword, dataSource, isActive]);

  const texts = { loading: t('base.globalSearch.drive.loading'), failed: t('base.globalSearch.drive.searchFailed') };
  const empty = (
    <SearchEmpty
      queryStarted={pager.queryStarted}
      emptyHint={t('base.globalSearch.drive.emptyHint')}
      noResultsHint={t('base.globalSearch.drive.noResults')}
    />
  );

  // The order of the cases matters: loading or a failure goes first, then the notice of hits left
  // out, then the count of a complete list.
  function footer() {
    if (pager.loadingMore || pager.paginationFailed)
      return <ListFooter loading={pager.loadingMore && texts.loading} failure={texts.failed} />;
    // More pages will come by scrolling, so there is nothing to say yet. A truncated result gets
    // its notice even so.
    if (pager.hasMore && !pager.truncated) return null;
    return (
      <p className="vz-search-footer" role="status">
        {pager.truncated
          ? t('base.globalSearch.drive.truncated')
          : t('base.globalSearch.drive.allLoaded', { values: { count: pager.items.length } })}
      </p>
    );
  }

  // The list props that PagedResults offers are ignored, as the list has its own footer and loads
  // more when its end is near.
  return (
    <PagedResults pager={pager} texts={texts} empty={empty}>
      {() => (
        <ResultList
          label={t('base.globalSearch.tab.drive')}
          rows={pager.items}
          keyOf={driveHitKey}
          footer={footer()}
          onNearEnd={pager.loadMore}
        >
          {(hit) => <DriveSearchResultItem hit={hit} onOpen={onOpenDriveHit} />}
        </ResultList>
      )}
    </PagedResults>
  );
});
