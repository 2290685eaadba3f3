/*
 * Ties the words and tags of an ExpertsVM to the search bar; the view model decides when a change
 * is searched for.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { SearchBar } from '../../parts/SearchBar';
import type { ExpertsVM } from './ExpertsVM';
import { ExpertTagFilter } from './ExpertTagFilter';

const PLACEHOLDERS = {
  agent: 'mcp.expert.searchPlaceholderAgent',
  squad: 'mcp.expert.searchPlaceholderSquad',
} as const;

export function ExpertSearch({ vm }: { vm: ExpertsVM }) {
  const { t } = useI18n();
  // The kind is also the key of the tag filter, so switching mounts it anew, without the other
  // kind's words and tags.
  const { kind, mine, keyword, tags } = vm;
  return (
    <SearchBar
      value={keyword}
      placeholder={t(mine ? 'mcp.expert.searchPlaceholder' : PLACEHOLDERS[kind])}
      clearLabel={t('mcp.expert.searchClear')}
      onChange={vm.setKeyword}
      filter={<ExpertTagFilter key={kind} kind={kind} mine={mine} selected={tags} onChange={vm.setTags} />}
    />
  );
}
