/*
 * Hooks the contacts pages into the app's shared registries when `registerContacts` runs. It hands
 * over the router and the panel for a user's profile, one entry for each row of `HEADERS`, and a
 * chat menu entry for adding a friend. The pages come through dynamic imports, and a click on an
 * entry pushes its page onto `ZERuv.routeLeft`.
 */
import { Bookmark, UserRoundCheck, UserRoundPlus, UserRoundX } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import { t } from '@/framework/text/i18n';
import { IconListItem } from './IconListItem';
import { ProfileDetailShell } from './profile/ProfileDetailShell';
import { opensBotDetail } from './profile/userInfoRouter';

const UserInfo = lateView(
  () => import('./profile/UserInfo').then((code) => code.UserInfo),
  <ProfileDetailShell loading />,
);
const NewFriend = lateView(() => import('./friends/NewFriend').then((code) => code.NewFriend));
const FriendAdd = lateView(() => import('./friends/FriendAdd').then((code) => code.FriendAdd));
const Blacklist = lateView(() => import('./friends/Blacklist').then((code) => code.Blacklist));
const GroupSave = lateView(() => import('./savedGroups/GroupSave').then((code) => code.GroupSave));

const HEADERS = [
  { id: 'friends.new', title: 'contacts.header.newFriends', Icon: UserRoundCheck, Page: NewFriend },
  { id: 'groups.save', title: 'contacts.header.savedGroups', Icon: Bookmark, Page: GroupSave },
  { id: 'contacts.blacklist', title: 'contacts.header.blacklist', Icon: UserRoundX, Page: Blacklist },
] as const;

/** The profile, and the ways to the lists beside the directory. */
export function registerContacts(): void {
  const { endpoints } = ZERuv;
  endpoints.registerUserInfoRouter(opensBotDetail);
  // The key makes React mount a new panel when the uid changes, so no state of one person's
  // profile carries over to the next.
  endpoints.registerUserInfoPanel((param) => <UserInfo key={param.uid} {...param} />);

  for (const { id, title, Icon, Page } of HEADERS) {
    // Translated inside the callback, so the title follows the language of the moment it is drawn.
    // Calling `t` in the loop would fix the language at registration.
    endpoints.registerContactsHeader(id, () => (
      <IconListItem icon={<Icon />} title={t(title)} onClick={() => ZERuv.routeLeft.push(<Page />)} />
    ));
  }
  ZERuv.shared.chatMenusRegister('chatmenus.addfriend', () => ({
    title: t('contacts.menu.addFriend'),
    icon: <UserRoundPlus />,
    onClick: () => ZERuv.routeLeft.push(<FriendAdd />),
  }));
}
