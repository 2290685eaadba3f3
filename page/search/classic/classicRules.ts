/*
 * Turns the service's records into what the classic rows show: names with marks, the space
 * somebody comes from, and a digest of a message. For the space, fields are read from a hit, gaps
 * are filled from a second record, and the result is resolved for the viewer. The search itself
 * uses one rule from here, which adds the viewer to the people found.
 */
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resolveExternalForViewer } from '@/framework/people/external';
import { t } from '@/framework/text/i18n';
import { personName } from '@/im/channels/channelName';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import { finiteNumberOf, NoticeContent, UnknownContent } from '@/imClient/contents';
import { contentDigest } from '@/messages/digest/messageDigest';
import { optionalTextOf, recordOf } from '@/messages/payload';
import { readMarks } from '../results/highlights';
import type { LegacyChannelHit, LegacyFriendHit, LegacyMessageHit } from '../service/legacyRecords';
import type { SearchSender } from '../service/searchRecords';

/** The service never lists the one who asks. */
export function withSelf(friends: LegacyFriendHit[], keyword: string, { uid, name }: SearchSender): LegacyFriendHit[] {
  // Case and outer blanks don't count, so " LEE" finds "Ann Lee". A keyword of blanks matches any
  // name that isn't empty.
  const matches = uid !== '' && name !== '' && name.toLowerCase().includes(keyword.trim().toLowerCase());
  if (!matches || friends.some(({ channel_id }) => channel_id === uid)) return friends;
  return [{ channel_id: uid, channel_type: CHANNEL_TYPE_PERSON, channel_name: name }, ...friends];
}

/** As the viewer knows it. Where the service has marked nothing, the keyword's first occurrence is marked. */
export function shownName(hit: LegacyChannelHit, keyword = ''): string {
  const { channel_id, channel_type, channel_name, channel_remark } = hit;
  const plain = readMarks(channel_name || '').text;
  const known = channel_type === CHANNEL_TYPE_PERSON && personName(stripSpacePrefix(channel_id), plain);
  // The viewer's remark goes first, then the name known for a person, then the service's name
  // without marks.
  const shown = channel_remark || known || plain;
  // If the service's own name is the one shown, its marked form is kept; marks in it would be lost
  // with the plain text.
  const name = shown === plain ? channel_name || '' : shown;
  if (!keyword || readMarks(name).ranges.length > 0) return name;
  // A function is passed because a replacement string would interpret "$&" and similar patterns in
  // a keyword.
  return name.replace(keyword, (match) => `<mark>${match}</mark>`);
}

/** Which space somebody comes from, as far as a record says so. */
interface SourceFields {
  homeSpaceId?: string;
  homeSpaceName?: string;
  isExternalLegacy?: number;
  sourceSpaceNameLegacy?: string;
}

/**
 * With the prefix "from_" the same reader takes from_home_space_id and its siblings, which
 * describe a message's sender.
 */
function metadataFields(record: unknown, prefix = ''): SourceFields {
  const field = (name: string) => recordOf(record)[prefix + name];
  const flag = field('is_external');
  return {
    homeSpaceId: optionalTextOf(field('home_space_id')),
    homeSpaceName: optionalTextOf(field('home_space_name')),
    isExternalLegacy: typeof flag === 'boolean' ? Number(flag) : finiteNumberOf(flag),
    sourceSpaceNameLegacy: optionalTextOf(field('source_space_name')),
  };
}

function completed(own: SourceFields, fallback: SourceFields): SourceFields {
  // Undefined values are removed first, since spreading them would wipe out the fallback's values.
  return { ...fallback, ...Object.fromEntries(Object.entries(own).filter(([, value]) => value !== undefined)) };
}

export function contactSourceFields(entry: LegacyFriendHit): SourceFields {
  return completed(metadataFields(entry), metadataFields(recordOf(entry).orgData));
}

export function senderSourceFields(hit: LegacyMessageHit): SourceFields {
  return metadataFields(hit, 'from_');
}

export function hasSource({ homeSpaceId, isExternalLegacy }: SourceFields): boolean {
  // A flag of 0 counts as a source too, as it states that somebody is not external.
  return Boolean(homeSpaceId) || isExternalLegacy !== undefined;
}

/** The name of somebody's space if it is another than the viewer's. Their cached record speaks where a hit doesn't. */
export function sourceSpaceName(own: SourceFields, cachedRecord: unknown): string {
  // The id is cleared so that a blank one can't keep out the cached id. Other fields of the hit
  // still win over the cache.
  const origin = hasSource(own) ? own : completed({ ...own, homeSpaceId: undefined }, metadataFields(cachedRecord));
  return resolveExternalForViewer(origin).sourceSpaceName;
}

export function digestOf({ payload }: LegacyMessageHit): string {
  const content = currentImRuntime().contents.decode(payload);
  if (content instanceof UnknownContent) return t('base.globalSearch.unknownMessage');
  return content instanceof NoticeContent ? t('base.globalSearch.systemMessage') : contentDigest(content);
}
