/*
 * Registers the sections of the channel settings page from one table. For each entry, the app gets
 * a builder that reads the route's current data, decides whether the user may see the section, and
 * asks the entry's function for rows. The row functions check the channel type themselves, so an
 * entry that doesn't fit a channel yields no rows and no section.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { isShutOutOfCurrentImChannel } from '@/framework/im/currentImChannels';
import { type Row, SectionRecord } from '@/framework/registry/sectionManager';
import { groupInfoRows } from '../../group/infoRows';
import { memberRows } from '../../members/memberSection';
import type { ChannelSettingRouteData, SettingsRoute } from '../routeData';
import { dangerRows, nicknameRows } from './membership';
import { preferenceRows } from './preferences';
import { threadActionRows, threadOverviewRows } from './thread';

type RowsOf = (data: ChannelSettingRouteData, route: SettingsRoute) => Row[];

/**
 * The two entries at 90_000 don't compete: `dangerRows` yields rows only for groups,
 * `threadActionRows` only for threads.
 */
const SECTIONS: [sid: string, rowsOf: RowsOf, sort: number][] = [
  ['channel.subscribers', memberRows, 0],
  ['thread.overview', threadOverviewRows, 500],
  ['channel.base.setting', groupInfoRows, 1000],
  ['channel.base.setting2', preferenceRows, 3000],
  ['channel.base.setting3', nicknameRows, 4000],
  ['channel.base.setting6', dangerRows, 90_000],
  ['thread.actions', threadActionRows, 90_000],
];

/** What is left for whoever was removed from the group: to read about a thread, and to be rid of the group. */
const FOR_THE_REMOVED = [threadOverviewRows, dangerRows];

/** A section without rows is left out. */
export function registerChannelSettingSections(): void {
  for (const [sid, rowsOf, sort] of SECTIONS) {
    const build = (route: SettingsRoute) => {
      const data = route.routeData();
      // The exemption compares function identity, so a wrapped copy of `dangerRows` in the table
      // would no longer match. Without route data nothing is offered.
      const isOffered = data && (FOR_THE_REMOVED.includes(rowsOf) || !isShutOutOfCurrentImChannel(data.channel));
      const rows = isOffered ? rowsOf(data, route) : [];
      return rows.length > 0 ? new SectionRecord({ key: sid, rows }) : undefined;
    };
    ZERuv.shared.channelSettingRegister(sid, build, sort);
  }
}
