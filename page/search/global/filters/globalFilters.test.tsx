/*
 * Checks which filters count as search criteria on each tab, how many values the user sees as
 * chosen, how kinds of chat toggle, and that the pop-over holds back its draft. The rules are
 * called directly; the pop-over is rendered and clicked.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { t } from '@/framework/text/i18n';
import type { GlobalSearchFilters } from '../../service/searchRecords';
import { createGlobalSearchApiDataSource } from '../dataSource';
import { GlobalSearchFilterPanel } from './GlobalSearchFilterPanel';
import {
  hasGlobalSearchCriteria,
  noFilters,
  selectedGlobalSearchFilterValueCount,
  withChatTypeToggled,
} from './globalFilterRules';

afterEach(cleanup);

// Both size bounds count as one value, while extensions without a type key count singly. The last
// row gives 3: two kinds of chat and one date range.
test.each<[Partial<GlobalSearchFilters>, messages: boolean, files: boolean, count: number]>([
  [{}, false, false, 0],
  [{ sort: 'time_asc' }, true, true, 1],
  [{ contentTypes: [1] }, true, false, 1],
  [{ fileExts: ['pdf', 'md'] }, false, true, 2],
  [{ fileSizeMin: 1, fileSizeMax: 2 }, false, true, 1],
  [{ channelTypes: [1, 2, 5], startAt: 1, endAt: 2 }, true, true, 3],
])('%j searches messages: %s, files: %s, and counts %i', (changes, messages, files, count) => {
  const filters = { ...noFilters().filters, ...changes };
  expect([
    hasGlobalSearchCriteria('messages', ' ', filters),
    hasGlobalSearchCriteria('files', ' ', filters),
    selectedGlobalSearchFilterValueCount({ filters, fileTypeCategoryKeys: [] }),
  ]).toEqual([messages, files, count]);
});

// Of 2 and 5 only 5 is held at first, so 2 is added; once both are held, both go.
test('a kind of chat is completed before it is removed', () => {
  expect(withChatTypeToggled([1, 5], [2, 5])).toEqual([1, 5, 2]);
  expect(withChatTypeToggled([1, 5, 2], [2, 5])).toEqual([1]);
});

test('a pop-over keeps its changes until they are applied, and offers no pictures with a keyword', () => {
  const [onApply, onClose] = [vi.fn(), vi.fn()];
  // The applied sender must be missing from the result, which proves that clearing reached the
  // draft.
  const choice = { ...noFilters(), filters: { ...noFilters().filters, senderUids: ['bo'] } };
  const dataSource = createGlobalSearchApiDataSource();
  render(<GlobalSearchFilterPanel tab="messages" keyword="x" {...{ choice, dataSource, onApply, onClose }} />);
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

  press(t('base.channelSearch.filter.clear'));
  press(t('base.globalSearch.filter.contentType.text'));
  // Disabled by the keyword "x", so this click must leave no trace.
  press(t('base.globalSearch.filter.contentType.image'));
  // The second press of last7Days switches it off, so no dates are expected below.
  for (const preset of ['today', 'last7Days', 'last7Days'] as const) press(t(`base.channelSearch.filter.${preset}`));
  expect(onApply).not.toHaveBeenCalled();

  press(t('base.globalSearch.filter.apply'));
  expect(onApply.mock.calls).toEqual([[{ ...noFilters(), filters: { ...noFilters().filters, contentTypes: [1] } }]]);
  expect(onClose).toHaveBeenCalledOnce();
});
