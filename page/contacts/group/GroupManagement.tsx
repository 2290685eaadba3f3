/*
 * Lays out the management page of a group: managers, bot admins, the mention switch and, for the
 * owner, disbanding. Roles and their changes come from a GroupManagementVM, while the disbanded
 * state and the member count are worked out from the channel's information. The viewer's own role
 * decides which controls appear and whether the page may stay open at all. Leaving is done in one
 * effect, whatever the cause.
 */
import { useEffect } from 'react';
import { ListItemMuliteLine } from '@/framework/controls/ListItem';
import { Skeleton } from '@/framework/controls/Skeleton';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { isShutOutOfCurrentImChannel } from '@/framework/im/currentImChannels';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { GroupRole, isGroupManagerOrOwner } from '@/im/model/roles';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import type { Channel } from '@/imClient/records';
import { PageFailure } from '../channelSettings/PageFailure';
import { memberCountOf, type SettingsRoute } from '../channelSettings/routeData';
import { GroupManagementVM } from './GroupManagementVM';
import { MentionSwitch } from './MentionSwitch';
import { RoleSection } from './RoleSection';
import './GroupManagement.css';

/** The page of a group's owner and managers. It closes when the viewer is neither any more, or the group is disbanded. */
export function GroupManagement({ channel, route }: { channel: Channel; route: SettingsRoute }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new GroupManagementVM(channel));
  const { info } = useChannelInfo(channel);
  const count = memberCountOf(info, route.routeData()?.subscribers ?? []);
  const { ownRole } = vm;
  // Only the owner names managers and disbands.
  const isCreator = ownRole === GroupRole.owner;
  // An undefined role means that the viewer isn't in the cached members yet. It must not count as
  // lost, or the page would close right after opening with an unfilled cache.
  const hasLostRole =
    isShutOutOfCurrentImChannel(channel) || (ownRole !== undefined && !isGroupManagerOrOwner(ownRole));
  const isOver = isGroupDisbanded(info) || hasLostRole;
  // Done in an effect because popping the route changes state outside this component, which must
  // not happen during rendering. The dependencies keep it from popping again on unrelated renders.
  useEffect(() => {
    if (isOver) route.popToRoot();
  }, [isOver, route]);

  // This return has to stay below the hooks, which must run in the same order on each render.
  // Roles survive a reload, so the skeleton appears for the first load and for a retry after it
  // failed, but not when known roles are refreshed.
  if (!vm.roles && vm.loadFailure === undefined) return <Skeleton face={32} label={t('base.common.loading')} />;

  // Confirming doesn't close the page by itself. That follows from isOver, once the channel's
  // information says that the group is disbanded.
  const askToDisband = () =>
    vzConfirm({
      title: t('base.groupManagement.disbandTitle'),
      content: t('base.groupManagement.disbandContent'),
      okText: t('base.groupManagement.disbandAction'),
      okType: 'danger',
      onOk: () => vm.disband(),
    });

  // A failed first load takes the place of the two role sections only, so the mention switch and
  // the owner's disband row remain usable. Managers can be changed by the owner alone, bot admins
  // by whoever may see the page.
  return (
    <div className="vz-group-management">
      {vm.roles ? (
        <>
          <RoleSection
            kind="manager"
            channel={channel}
            route={route}
            members={vm.roles.managers}
            canManage={isCreator}
            onAdd={(uids) => vm.addManagers(uids)}
            onRemove={(uid) => vm.removeManager(uid)}
          />
          <RoleSection
            kind="botAdmin"
            channel={channel}
            route={route}
            members={vm.roles.botAdmins}
            canManage
            onAdd={(uids) => vm.addBotAdmins(uids)}
            onRemove={(uid) => vm.removeBotAdmin(uid)}
          />
        </>
      ) : (
        <div className="vz-section">
          <PageFailure reason={vm.loadFailure ?? ''} onRetry={vm.load} />
        </div>
      )}
      <section className="vz-section">
        <div className="vz-group-management__head">
          <h3>{t('base.groupManagement.memberManagement')}</h3>
          {count > 0 && <span>{t('base.groupManagement.memberManagementMeta', { values: { count } })}</span>}
        </div>
        <MentionSwitch channel={channel} />
      </section>
      {isCreator && (
        <div className="vz-section">
          <div className="vz-list-item--warn" data-testid="group-disband-btn">
            <ListItemMuliteLine
              title={t('base.groupManagement.disbandAction')}
              subTitle={t('base.groupManagement.disbandDesc')}
              onClick={askToDisband}
            />
          </div>
        </div>
      )}
    </div>
  );
}
