import { resolveExternalForViewer } from '@/framework/people/external';
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { ImClient } from '@/imClient/ImClient';

/**
 * The space that a message to a person names, and in which alone it shows. Empty for somebody from elsewhere, who would
 * never see it there: what names none shows in all of theirs.
 */
export function spaceNamedTo(
  channel: ChannelRef,
  viewerSpaceId: string | null | undefined,
  im: ImClient,
): string | undefined {
  if (channel.channelType !== CHANNEL_TYPE_PERSON || !viewerSpaceId) return undefined;
  const { robot, home_space_id, is_external } = getImChannelInfo(im, channel)?.orgData ?? {};
  const origin = { viewerSpaceId, homeSpaceId: textOf(home_space_id), isExternalLegacy: Number(is_external) };
  return robot !== 1 && resolveExternalForViewer(origin).isExternal ? '' : viewerSpaceId;
}
