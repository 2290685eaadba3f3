import { useMemo, useRef, useSyncExternalStore } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { ContactsStatus } from '@/framework/registry/contacts';
import { useI18n } from '@/framework/text/I18nProvider';
import type { FinishButtonContext } from '@/framework/viewQueue/finishButtonState';
import { LeftPage } from '../lists/LeftPage';
import { IndexTable, type IndexTableProps } from './IndexTable';

interface ContactsSelectProps extends Pick<IndexTableProps, 'disableSelectList' | 'onSelect'> {
  showHeader?: boolean;
  showFinishButton?: boolean;
  onFinishButtonContext?(context: FinishButtonContext): void;
  onFinished?(): void;
  onBack?(): void;
}

const subscribe = (onChange: () => void) => ZERuv.dataSource.addContactsChangeListener(onChange);

/** Picks several of the contacts. The caller keeps the last choice, and acts on it when Done is pressed. */
export function ContactsSelect(props: ContactsSelectProps) {
  const { disableSelectList, onSelect, onFinishButtonContext, showHeader = false, ...header } = props;
  const { t } = useI18n();
  const done = useRef<FinishButtonContext>(undefined);
  const contacts = useSyncExternalStore(subscribe, () => ZERuv.dataSource.contactsList);
  const items = useMemo(
    () =>
      contacts
        .filter(({ status }) => status !== ContactsStatus.Blacklist)
        .map(({ uid, name, avatar, robot }) => ({ id: uid, name: name || uid, avatar, robot })),
    [contacts],
  );

  return (
    <LeftPage
      {...header}
      title={t('base.userSelect.title')}
      showHeader={showHeader}
      onFinishButtonContext={(context) => {
        done.current = context;
        context.disable(true);
        onFinishButtonContext?.(context);
      }}
    >
      {/* A table that opened before the first contacts arrived starts anew with them. */}
      <IndexTable
        key={String(items.length > 0)}
        canSelect
        items={items}
        disableSelectList={disableSelectList}
        onSelect={(choice) => {
          done.current?.disable(choice.length === 0);
          onSelect?.(choice);
        }}
      />
    </LeftPage>
  );
}
