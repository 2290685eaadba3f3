/*
 * Supplies the saved groups page with its list, and loads it again when the info of a listed group
 * changes. News about other channels, or before the first data is there, causes no request.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { addCurrentImChannelInfoListener } from '@/framework/im/currentImChannels';
import type { ChannelInfo } from '@/imClient/records';
import { SpaceDataVM } from '../lists/SpaceDataVM';

export class GroupSaveVM extends SpaceDataVM<ChannelInfo[]> {
  protected fetch() {
    return ZERuv.dataSource.channelDataSource.groupSaveList();
  }

  protected override follow() {
    // For the page on which a new group's members are picked.
    ZERuv.dataSource.contactsSync().catch(() => undefined);
    const reloadIfListed = (changed: ChannelInfo) => {
      if (this.data?.some(({ channel }) => channel.isEqual(changed.channel))) void this.load();
    };
    return [addCurrentImChannelInfoListener(reloadIfListed)];
  }
}
