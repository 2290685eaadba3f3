/*
 * Shows the profile of one user, with contact details, an editable remark and a footer whose
 * action depends on the viewer's relation to that user. `UserInfo` creates one `UserInfoVM` and
 * hands it down, so header, remark, contact rows and footer all read the same object and leave
 * remark changes and requests to it. `Panel` draws nothing of the profile until `channelInfo` is
 * there. The route from `RoutePage` goes to the sections and to the friend request, which open
 * further pages over the profile.
 */
import { useContext, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { AiBadge } from '@/framework/controls/AiBadge';
import { RealnameVerifiedBadge } from '@/framework/controls/RealnameVerifiedBadge';
import { Sections } from '@/framework/controls/Sections';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { isRealnameVerified } from '@/framework/people/displayName';
import type { UserInfoTarget } from '@/framework/registry/endpointCommon';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { RoutePage } from '@/framework/viewQueue/RoutePage';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import { textOf } from '@/imClient/contents';
import type { ChannelInfo } from '@/imClient/records';
import { AwaitedList } from '../lists/rows';
import { ContactText } from './ContactText';
import { getProfileContactInfo, phoneWithoutCountryCode, truncateContactEmail } from './contactInfo';
import { pushFriendApply } from './FriendApplyUI';
import {
  PROFILE_AVATAR_SIZE,
  ProfileDetailFooter,
  ProfileDetailHeader,
  ProfileDetailShell,
} from './ProfileDetailShell';
import { ProfileOnlineStatus } from './ProfileOnlineStatus';
import { ProfileRemarkRow, ProfileRow, ProfileSection } from './ProfileRow';
import type { ProfileRouteData } from './profileRouteData';
import { UserInfoVM } from './UserInfoVM';
import './UserInfo.css';

interface PanelProps {
  vm: UserInfoVM;
  route: RouteContext<ProfileRouteData>;
  onClose(): void;
}

/** A user's profile. It shows one user for its life, so give it the uid as its key. */
export function UserInfo({ onClose, ...target }: UserInfoTarget & { onClose(): void }) {
  // The target goes into the view model's constructor only, so a changed uid in the props would
  // not by itself switch the profile to another user.
  const vm = useViewModel(() => new UserInfoVM(target));
  return (
    <RoutePage<ProfileRouteData>
      className="vz-user-info"
      onClose={onClose}
      render={(route) => <Panel vm={vm} route={route} onClose={onClose} />}
    />
  );
}

function Panel(props: PanelProps) {
  const { t } = useI18n();
  const { vm, route } = props;
  // Covers both waiting and a failed load. The parts below rely on `channelInfo` and get it as a
  // value that is certainly set.
  if (!vm.channelInfo) {
    const failure = vm.failure !== undefined && (
      <AwaitedList
        failure={vm.failure}
        failureTitle={t('contacts.profile.loadFailed')}
        onRetry={vm.reloadChannelInfo}
      />
    );
    // The shell falls back to its spinner with `??`, which lets `false` through. Without `||
    // undefined`, a profile that is still loading would show an empty area.
    return <ProfileDetailShell loading loadingNode={failure || undefined} />;
  }
  return (
    <ProfileDetailShell footer={<Footer {...props} />}>
      <Header vm={vm} info={vm.channelInfo} />
      <ProfileSection>
        {!vm.isSelf && <Remark vm={vm} />}
        <ContactRows vm={vm} />
      </ProfileSection>
      <Sections sections={vm.sections(route)} />
    </ProfileDetailShell>
  );
}

function Header({ vm, info }: { vm: UserInfoVM; info: ChannelInfo }) {
  const { t } = useI18n();
  // These decide which names are repeated as facts. With remark "Boss", group nickname "Al" and
  // title "Alice", the header lists Alice and Al. With the group nickname alone it lists only
  // Alice, and with neither it lists no name, because the header drops empty values.
  const { remark, groupNickname } = vm;
  return (
    <ProfileDetailHeader
      avatar={<VZAvatar channel={vm.channel} size={PROFILE_AVATAR_SIZE} />}
      title={vm.displayName}
      badges={
        <>
          {vm.isBot && <AiBadge />}
          {isRealnameVerified({ realname_verified: info.orgData.realname_verified }) && <RealnameVerifiedBadge />}
        </>
      }
      metaItems={[
        { label: t('base.userInfo.nickname'), value: (remark || groupNickname) && info.title },
        { label: t('base.userInfo.groupNickname'), value: remark && groupNickname },
        {
          label: t('base.userInfo.shortNo', { values: { appName: ZERuv.config.appName } }),
          value: textOf(info.orgData.short_no),
        },
      ]}
      status={!vm.isSelf && <ProfileOnlineStatus channelInfo={info} />}
    />
  );
}

function Remark({ vm }: { vm: UserInfoVM }) {
  const { t } = useI18n();
  // The view model's methods are passed on detached from it, so they must stay bound to their
  // object.
  return (
    <ProfileRemarkRow
      texts={{
        label: t('base.userInfo.remark'),
        empty: t('base.common.notSet'),
        edit: t('base.userInfo.editRemark'),
        placeholder: t('base.userInfo.remarkPlaceholder'),
        save: t('base.common.save'),
      }}
      remark={vm.remark}
      editing={vm.editingRemark}
      draft={vm.remarkDraft}
      kept={vm.keptRemark}
      saving={vm.savingRemark}
      onEdit={vm.startEditRemark}
      onDraft={vm.setRemarkDraft}
      onCancel={vm.cancelEditRemark}
      onSave={vm.saveRemark}
    />
  );
}

function ContactRows({ vm: { isSelf, profileContactData: profile } }: { vm: UserInfoVM }) {
  const { t } = useI18n();
  const isShared = useRemoteConfig((config) => config.profileContactInfoOn);
  // The phone number stays behind a button until it is asked for. This lasts as long as the
  // component, so a reused instance would show the next user's number at once; the key on
  // `UserInfo` prevents that.
  const [revealed, setRevealed] = useState(false);
  if (!isShared) return null;

  // Each of the two can be absent, which gives no row, or of kind "empty", which gives a muted row
  // saying that nothing was added, or a value that can be copied.
  const { phone, email } = getProfileContactInfo(profile);
  // The viewer's own number appears whole, somebody else's without its country code. This affects
  // the display alone: `ContactText` copies the full value in both cases.
  const shortenPhone = (number: string) => (isSelf ? number : phoneWithoutCountryCode(number, profile));
  return (
    <>
      {phone && (
        <ProfileRow label={t('base.profileContact.phone')} muted={phone.kind === 'empty'}>
          {phone.kind === 'value' && !revealed ? (
            <button type="button" className="vz-link" onClick={() => setRevealed(true)}>
              {t('base.profileContact.revealPhone')}
            </button>
          ) : (
            <ContactText autoFocus contact={phone} shorten={shortenPhone} />
          )}
        </ProfileRow>
      )}
      {email && (
        <ProfileRow label={t('base.profileContact.email')} muted={email.kind === 'empty'}>
          <ContactText contact={email} shorten={truncateContactEmail} />
        </ProfileRow>
      )}
    </>
  );
}

function Footer({ vm, route, onClose }: PanelProps) {
  const { t } = useI18n();
  const { footer } = vm;
  const place = useContext(PlaceContext);
  if (footer === 'none') return null;
  if (footer === 'externalHint') return <ProfileDetailFooter hint={t('base.userInfo.externalOnlyGroup')} />;

  // The profile closes first, then the chat opens. The button runs this through `place.leave`, as
  // the shell's close button does, because it gives up the profile. The friend request only pushes
  // a page on top and needs no such step.
  function sendMessage() {
    onClose();
    vm.openChat();
  }

  // Whatever footer is left besides "sendMessage" gets the request button, which is primary for
  // "addBot" and secondary otherwise. `onClose` serves as its `onSent`, so a request that went out
  // closes the whole profile, not just the pushed page.
  const action =
    footer === 'sendMessage' ? (
      <VZButton variant="primary" onClick={() => place.leave(sendMessage)}>
        {t('base.userInfo.sendMessage')}
      </VZButton>
    ) : (
      <VZButton
        variant={footer === 'addBot' ? 'primary' : 'secondary'}
        onClick={() => pushFriendApply(route, vm, onClose)}
      >
        {t('base.userInfo.addFriend')}
      </VZButton>
    );
  return <ProfileDetailFooter action={action} />;
}
