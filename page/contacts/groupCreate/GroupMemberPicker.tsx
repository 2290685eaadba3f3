import { SearchX, Users, X } from 'lucide-react';
import { useId, useRef } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { Checkbox } from '@/framework/controls/Checkbox';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { LongList } from '@/framework/controls/LongList';
import { Search } from '@/framework/controls/Search';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { GroupCreateCandidate } from './candidates';
import type { GroupCreateVM } from './GroupCreateVM';

const ROW_HEIGHT = 40;
const FACE = 24;

const uidOf = ({ uid }: GroupCreateCandidate) => uid;

/** On the left everybody who could join, on the right those who are picked. */
export function GroupMemberPicker({ vm, autoFocus }: { vm: GroupCreateVM; autoFocus?: boolean }) {
  const { t } = useI18n();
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
              <Person candidate={candidate} />
              <IconButton
                size="sm"
                tooltip={false}
                icon={<X />}
                label={t('base.common.remove', { values: { name: candidate.name } })}
                disabled={vm.isSubmitting}
                onClick={() => {
                  vm.toggleMember(candidate);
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
  const { handlers, tabIndexOf } = useRowFocus(vm.candidates.length);

  if (vm.status === 'loading') return <Skeleton label={t('contacts.list.loading')} rows={4} face={FACE} />;
  if (vm.status === 'failed') {
    const retry = <VZButton onClick={vm.load}>{t('base.forwardModal.retry')}</VZButton>;
    return <EmptyState error title={t('contacts.page.loadFailed')} action={retry} />;
  }
  if (vm.candidates.length === 0) {
    const text = t(vm.keyword ? 'contacts.search.noResults' : 'contacts.groupCreate.nobodyLeft');
    return (
      <div role="status">
        <EmptyState icon={vm.keyword ? <SearchX /> : <Users />} title={text} />
      </div>
    );
  }
  return (
    <LongList
      className="vz-group-picker__list"
      items={vm.candidates}
      keyOf={uidOf}
      rowHeight={ROW_HEIGHT}
      {...handlers}
    >
      {(candidate, index) => (
        <Checkbox
          checked={vm.selected.has(candidate.uid)}
          disabled={vm.isSubmitting}
          ariaLabel={candidate.name}
          tabIndex={tabIndexOf(index)}
          onCheck={() => vm.toggleMember(candidate)}
        >
          <Person candidate={candidate} />
        </Checkbox>
      )}
    </LongList>
  );
}

function Person({ candidate: { uid, name, avatar, robot } }: { candidate: GroupCreateCandidate }) {
  return (
    <span className="vz-group-picker__person">
      <VZAvatar channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} src={avatar} size={FACE} lazy />
      <CutText>{name}</CutText>
      {robot && <AiBadge size="small" />}
    </span>
  );
}
