import { t } from '@/framework/text/i18n';
import type { CategoryChip } from '../../parts/CategoryChips';
import type { ExpertsVM } from './ExpertsVM';

/** One for all first. The counts are those of the whole market, so a search shows none. */
export function categoryChips({
  categories,
  category,
  keyword,
  tags,
  isOutdated,
  list,
}: Pick<ExpertsVM, 'categories' | 'category' | 'keyword' | 'tags' | 'isOutdated' | 'list'>): CategoryChip[] {
  const isWhole = !keyword.trim() && tags.length === 0;
  const total = isWhole && !category && !isOutdated ? list.total : undefined;
  return [
    { id: '', name: t('mcp.expert.categoryAll'), count: total },
    ...categories.map(({ name, count }) => ({ id: name, name, count: isWhole ? count : undefined })),
  ];
}
