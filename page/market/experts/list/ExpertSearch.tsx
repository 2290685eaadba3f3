import { useI18n } from '@/framework/text/I18nProvider';
import { SearchBar } from '../../parts/SearchBar';
import type { ExpertsVM } from './ExpertsVM';
import { ExpertTagFilter } from './ExpertTagFilter';

export function ExpertSearch({ vm }: { vm: ExpertsVM }) {
  const { t } = useI18n();
  const { kind, mine, keyword, tags } = vm;
  return (
    <SearchBar
      value={keyword}
      placeholder={t(kind === 'squad' ? 'mcp.expert.searchPlaceholderSquad' : 'mcp.expert.searchPlaceholderAgent')}
      onChange={vm.setKeyword}
      filter={<ExpertTagFilter key={kind} kind={kind} mine={mine} selected={tags} onChange={vm.setTags} />}
    />
  );
}
