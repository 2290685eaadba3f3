/*
 * Lists the blocked contacts of BlacklistVM and opens a profile on click; until there is data it
 * shows the waiting or failed state with a retry.
 */
import { UserRoundX } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { LeftPage } from '../lists/LeftPage';
import { AwaitedList, EntryRow, personRef, RowList } from '../lists/rows';
import { BlacklistVM } from './BlacklistVM';

/** The people whom the user has blocked. Their profile takes them off again. */
export function Blacklist() {
  const { t } = useI18n();
  const vm = useViewModel(() => new BlacklistVM());
  // Undefined means not loaded and an empty array means nobody is blocked, so the two are told
  // apart below.
  const people = vm.data;
  // The double negation in the last branch matters: a bare length of 0 would be printed as text.
  return (
    <LeftPage title={t('contacts.header.blacklist')}>
      {!people && <AwaitedList failure={vm.failure} onRetry={vm.load} />}
      {people?.length === 0 && <EmptyState icon={<UserRoundX />} title={t('contacts.blacklist.empty')} />}
      {!!people?.length && (
        <RowList items={people} keyOf={({ uid }) => uid}>
          {({ uid, name }, tabIndex) => (
            <EntryRow
              channel={personRef(uid)}
              name={name}
              tabIndex={tabIndex}
              onClick={() => ZERuv.shared.baseContext?.showUserInfo(uid)}
            />
          )}
        </RowList>
      )}
    </LeftPage>
  );
}
