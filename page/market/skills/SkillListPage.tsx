/*
 * Shows the skills of the market as cards, with search, categories and sorting above them. One
 * SkillsVM feeds all these parts, and their changes go back to it as new filters. The page itself
 * only remembers which skill's detail or install prompt is open.
 */
import { useCallback, useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CategoryChips } from '../parts/CategoryChips';
import { MarketPage } from '../parts/MarketPage';
import { SortButtons } from '../parts/SortButtons';
import { useSpaceChange } from '../parts/useSpaceChange';
import type { Skill } from '../records/skills';
import { SkillCard } from './SkillCard';
import { SkillListBody, SkillSearch } from './SkillListBody';
import { SkillsVM, shownCategories } from './SkillsVM';
import { InstallPromptModal, SkillDetailModal } from './skillDialogs';

/** The skills of the market as cards. */
export function SkillListPage() {
  const { t } = useI18n();
  // Without options the model reads the whole market and starts with the comprehensive order.
  const vm = useViewModel(() => new SkillsVM());
  // Each dialog has an id of its own, so closing one leaves the other as it is.
  const [detailId, setDetailId] = useState<string>();
  const [installId, setInstallId] = useState<string>();
  // The empty dependencies keep both callbacks the same from render to render. New functions would
  // make each memoized SkillCard render again.
  const openDetail = useCallback((skill: Skill) => setDetailId(skill.id), []);
  const openInstall = useCallback((skill: Skill) => setInstallId(skill.id), []);
  // The ids belong to the space that was left.
  useSpaceChange(() => {
    setDetailId(undefined);
    setInstallId(undefined);
  });

  return (
    <MarketPage title={t('skillMarket.list.pageTitle')} head={<SkillSearch vm={vm} />} toolbar={<Toolbar vm={vm} />}>
      <SkillListBody vm={vm}>
        <div className="vz-market-grid">
          {vm.list.items.map((skill) => (
            <SkillCard key={skill.id} skill={skill} onOpen={openDetail} onInstall={openInstall} />
          ))}
        </div>
      </SkillListBody>
      {detailId && (
        <SkillDetailModal skillId={detailId} categories={vm.categories} onClose={() => setDetailId(undefined)} />
      )}
      {installId && <InstallPromptModal skillId={installId} onClose={() => setInstallId(undefined)} />}
    </MarketPage>
  );
}

function Toolbar({ vm }: { vm: SkillsVM }) {
  const { t } = useI18n();
  // Empty categories drop out and the one for all comes first: with 2 skills in tools and 0 in
  // another, the chips are all with 2 and tools with 2. Taking the name out here also reads the
  // getter of the entry for all, so its text has the locale of this render.
  const categories = shownCategories(vm.categories).map(({ id, name, skillCount: count }) => ({ id, name, count }));
  return (
    <>
      <CategoryChips
        ariaLabel={t('skillMarket.category.ariaLabel')}
        categories={categories}
        activeId={vm.categoryId}
        onChange={vm.setCategoryId}
      />
      <SortButtons
        ariaLabel={t('skillMarket.sort.ariaLabel')}
        options={[
          { value: 'comprehensive', label: t('skillMarket.sort.comprehensive') },
          { value: 'latest', label: t('skillMarket.sort.latest') },
          { value: 'downloads', label: t('skillMarket.sort.hottest') },
        ]}
        value={vm.sort}
        onChange={vm.setSort}
        testid="skill-sort-option"
      />
    </>
  );
}
