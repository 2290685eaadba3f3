/*
 * Describes one channel to the caller, a person by the user record and a group by the group
 * record, and adds the id without its space prefix and a `stick` that repeats `top`.
 */
import { getGroup } from '../domain/groups';
import { groupRecord, userRecord } from '../domain/profiles';
import { forbidden, notFound } from '../domain/Refusal';
import { ChannelType, withoutSpacePrefix } from '../domain/rooms';
import { isInSpace } from '../domain/spaces';
import { getUser } from '../domain/users';
import type { Api, Call } from '../http/api';

export function channelRoutes(api: Api): void {
  api.get('channels/:id/:type', (call) => {
    // A type that is no number becomes NaN, which equals neither channel type and so ends as not
    // found.
    const channel = { channel_id: withoutSpacePrefix(call.param('id')), channel_type: Number(call.param('type')) };
    const record = describe(call, channel.channel_id, channel.channel_type);
    return { ...record, channel, stick: record.top };
  });
}

function describe({ service, uid, spaceId }: Call, id: string, type: number) {
  if (type === ChannelType.person) return userRecord(service, getUser(service, id), uid, spaceId);
  if (type !== ChannelType.group) throw notFound('channel');

  // Former members still have the group in their lists, and need its name.
  const group = getGroup(service, id);
  // Being in the space of the group is enough, even for somebody who never was a member.
  if (!group.members.some((member) => member.uid === uid) && !isInSpace(service, group.spaceId, uid)) throw forbidden();
  return groupRecord(service, group, uid);
}
