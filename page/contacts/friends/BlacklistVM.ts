import { ZERuv } from '@/framework/app/ZERuv';
import { type Contacts, ContactsStatus } from '@/framework/registry/contacts';
import { SpaceDataVM } from '../lists/SpaceDataVM';

export class BlacklistVM extends SpaceDataVM<Contacts[]> {
  /** In a space the contacts are its members, and only outsiders can be blocked, so the service is asked too. */
  protected async fetch() {
    const { dataSource } = ZERuv;
    const blocked = await dataSource.commonDataSource.blacklisted();
    const known = dataSource.contactsList.filter(({ status }) => status === ContactsStatus.Blacklist);
    return [...new Map([...known, ...blocked].map((contact) => [contact.uid, contact])).values()];
  }

  protected override follow() {
    return [ZERuv.dataSource.addContactsChangeListener(this.load)];
  }
}
