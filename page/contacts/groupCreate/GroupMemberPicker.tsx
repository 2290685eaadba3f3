/*
 * Draws the two columns in which members are chosen: a searchable list of candidates and those
 * already picked. Both read the same GroupCreateVM and change it through toggleMember, so a tick
 * on the left and a removal on the right stay in step. The keyword narrows only the left column,
 * and a pick that it hides remains on the right. During a submission the controls of both are
 * disabled.
 */
import { SearchX, Users, X } from 'lucide-react';
import { useId, useRef } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Search } from '@/framework/controls/Search';
import { useI18n } from '@/framework/text/I18nProvider';
import { AwaitedList, Person, RowList } from '../lists/rows';
import type { GroupCreateVM } from './GroupCreateVM';

const ROW_HEIGHT = 40;
const FACE = 24;

/** On the left everybody who could join, on the right those who are picked. */
export function GroupMemberPicker({ vm, autoFocus }: { vm: GroupCreateVM; autoFocus?: boolean }) {
  const { t } = useI18n();
  // Ties the section to its heading as its accessible name; a generated id can't clash with
  // another on the page.
  const titleId = useId();
  const search = useRef<HTMLInputElement>(null);

  return (
    <div className="vz-group-picker">
      <div className="vz-group-picker__column">
        <Search
          ref={search}
          value={vm.keyword}
          placeholder={t('contacts.common.search')}
          autoFocus={autoFocus}
          disabled={vm.isSubmitting}
          onChange={vm.setKeyword}
        />
        {/* A new keyword starts at the top. */}
        <Candidates key={vm.keyword} vm={vm} />
      </div>
      <section className="vz-group-picker__column" aria-labelledby={titleId}>
        <h3 id={titleId} className="vz-group-picker__title" aria-live="polite">
          {t('contacts.groupCreate.selectedCount', { values: { count: vm.selected.size } })}
        </h3>
        <ul className="vz-group-picker__selected">
          {[...vm.selected.values()].map((candidate) => (
            <li key={candidate.uid}>
              <Person person={candidate} size={FACE} />
              <IconButton
                size="sm"
                tooltip={false}
                icon={<X />}
                label={t('base.common.remove', { values: { name: candidate.name } })}
                disabled={vm.isSubmitting}
                onClick={() => {
                  // Whoever is listed here is in `selected`, so toggling can only remove.
                  vm.toggleMember(candidate);
                  // The button vanishes together with its row, and keyboard focus would be lost
                  // with it.
                  search.current?.focus();
                }}
              />
            </li>
          ))}
        </ul>
      </section>
    </div>
  );
}

function Candidates({ vm }: { vm: GroupCreateVM }) {
  const { t } = useI18n();
  // The status comes first, because the candidates are empty before the first answer too and would
  // read as nobody being left.
  if (vm.status !== 'ready') {
    // Undefined while loading, a string once the load has failed; the list gets its title and the
    // retry in both cases.
    const failure = vm.status === 'failed' ? '' : undefined;
    return <AwaitedList failure={failure} failureTitle={t('contacts.page.loadFailed')} onRetry={vm.load} />;
  }
  if (vm.candidates.length === 0) {
    // With a keyword the search found nobody; without one there is nobody to offer at all.
    const text = t(vm.keyword ? 'contacts.search.noResults' : 'contacts.groupCreate.nobodyLeft');
    return (
      <div role="status">
        <EmptyState icon={vm.keyword ? <SearchX /> : <Users />} title={text} />
      </div>
    );
  }
  // Rows and ticks go by uid, so a reload that makes new candidate objects keeps both matched to
  // the same people.
  return (
    <RowList items={vm.candidates} keyOf={({ uid }) => uid} rowHeight={ROW_HEIGHT}>
      {(candidate, tabIndex) => (
        <Checkbox
          fillsRow
          checked={vm.selected.has(candidate.uid)}
          disabled={vm.isSubmitting}
          ariaLabel={candidate.name}
          tabIndex={tabIndex}
          onCheck={() => vm.toggleMember(candidate)}
        >
          <Person person={candidate} size={FACE} />
        </Checkbox>
      )}
    </RowList>
  );
}
