import { useEffect, useEffectEvent, useMemo, useState, useSyncExternalStore } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { VZButton } from '@/framework/controls/VZButton';
import { ContactsStatus } from '@/framework/registry/contacts';
import { useI18n } from '@/framework/text/I18nProvider';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { LeftPage } from '../lists/LeftPage';
import { IndexTable } from './IndexTable';
import type { IndexTableItem } from './pickerIndex';

interface ContactsSelectProps {
  onBack(): void;
  /** The Done button is busy until this has settled. */
  onDone(uids: string[]): Promise<unknown>;
}

const subscribe = (onChange: () => void) => ZERuv.dataSource.addContactsChangeListener(onChange);

/** The page on which several of the contacts are picked. */
export function ContactsSelect({ onBack, onDone }: ContactsSelectProps) {
  const { t } = useI18n();
  const [chosen, setChosen] = useState<IndexTableItem[]>([]);
  const [isBusy, setBusy] = useState(false);
  const contacts = useSyncExternalStore(subscribe, () => ZERuv.dataSource.contactsList);
  const items = useMemo(
    () =>
      contacts
        .filter(({ status }) => status !== ContactsStatus.Blacklist)
        .map(({ uid, name, avatar, robot, orgData }) => ({ id: uid, name: name || uid, avatar, robot, orgData })),
    [contacts],
  );

  // The picked people belong to the space that was open.
  const leave = useEffectEvent(onBack);
  useEffect(() => subscribeSpaceEntered(() => leave()), []);

  async function finish() {
    setBusy(true);
    await onDone(chosen.map(({ id }) => id));
    setBusy(false);
  }

  const done = (
    <VZButton variant="primary" loading={isBusy} disabled={chosen.length === 0} onClick={() => void finish()}>
      {t('base.common.done')}
    </VZButton>
  );
  return (
    <LeftPage title={t('base.userSelect.title')} action={done} onBack={onBack}>
      {/* A table that opened before the first contacts arrived starts anew with them. */}
      <IndexTable key={String(items.length > 0)} canSelect items={items} onSelect={setChosen} />
    </LeftPage>
  );
}
