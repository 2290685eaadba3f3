/*
 * Lets the creator of a bot edit its description and settings and decide, group by group, whether
 * it may answer without an @. Each route resolves the bot through `botIn` before it reads or
 * changes anything, and works on with the result. The group list is sent in pages, each continuing
 * from the cursor of the one before.
 */
import {
  botGroupRecords,
  changeSettings,
  getOwnBot,
  invalidBotRequest,
  removeSetting,
  setMentionFree,
  settingRecords,
} from '../domain/botSettings';
import { command } from '../domain/commands';
import { getGroup, requireReader } from '../domain/groups';
import { forbidden } from '../domain/Refusal';
import { contactsOf } from '../domain/relations';
import { ChannelType } from '../domain/rooms';
import type { Api, Call } from '../http/api';

const MAX_DESCRIPTION_LENGTH = 200;
const DEFAULT_PAGE = 30;
const MAX_PAGE = 100;

/**
 * Throws unless the caller created the bot, so a handler that holds the result needs no ownership
 * check of its own.
 */
const botIn = ({ service, uid, param }: Call) => getOwnBot(service, param('uid'), uid);

/** What only a bot's creator reads and changes. */
export function botSettingRoutes(api: Api): void {
  api.put('robot/:uid/description', (call) => {
    const { service, body } = call;
    const bot = botIn(call);
    // A request without the field empties the description.
    bot.description = body.optionalText('description', MAX_DESCRIPTION_LENGTH) ?? '';
    const channel = { channel_id: bot.uid, channel_type: ChannelType.person };
    command(service, contactsOf(service, bot.uid), 'channelUpdate', channel);
  });

  api.get('robot/:uid/groups', groupPage);
  // Any flag but 1, a missing one included, switches the preference off, just as DELETE does.
  api.put('robot/:uid/groups/:no/mention_pref', (call) =>
    changeMentionPreference(call, call.body.optionalFlag('no_mention') === 1),
  );
  api.delete('robot/:uid/groups/:no/mention_pref', (call) => changeMentionPreference(call, false));

  api.get('robot/:uid/settings', (call) => ({ list: settingRecords(call.service, botIn(call).uid) }));
  api.put('robot/:uid/settings', (call) => {
    const { uid } = botIn(call);
    // Looks at the raw body, so that a missing field or a single object is refused under the name
    // `items`.
    if (!Array.isArray(call.body.all.items)) throw invalidBotRequest('items');
    const items = call.body.items('items').map((item) => item.all);
    // All items go in one call, because a bad one has to leave the others unapplied.
    changeSettings(call.service, uid, items);
  });
  api.delete('robot/:uid/settings/:key', (call) => removeSetting(call.service, botIn(call).uid, call.param('key')));
}

function changeMentionPreference(call: Call, on: boolean): void {
  const { uid } = botIn(call);
  const group = getGroup(call.service, call.param('no'));
  // This asks whether the bot can read the group, not whether the caller can.
  requireReader(group, uid);
  // Only switching on can clash with the group. Switching off stays possible while it demands an
  // @.
  if (on && group.botsNeedMention) throw forbidden();
  setMentionFree(call.service, uid, group, on);
}

/** The cursor holds the place of the last group sent, so that a group which comes or goes shifts no page. */
function groupPage(call: Call) {
  const { service, query } = call;
  const { uid } = botIn(call);
  const keyword = (query.optionalText('q') ?? '').trim().toLowerCase();
  // A limit of 0 falls back to 30 like a missing one, and 500 is cut to 100.
  const limit = Math.min(query.optionalCount('limit') || DEFAULT_PAGE, MAX_PAGE);
  const after = Buffer.from(query.optionalText('cursor') ?? '', 'base64url').toString();

  // Filter and sort compare the same `place`, so whatever sorts after the cursor is still to be
  // sent. The group number in it tells groups of one name apart; without it, a page that ends
  // between two of them would lose the second.
  const rest = botGroupRecords(service, uid)
    .map((record) => ({ record, place: `${record.name.toLowerCase()}\0${record.group_no}` }))
    .filter(({ record, place }) => place > after && record.name.toLowerCase().includes(keyword))
    .sort((a, b) => (a.place < b.place ? -1 : 1));
  // Set only if groups remain beyond this page: with a limit of 3, five left give `rest[2]`, and
  // exactly three left give no cursor.
  const last = rest.length > limit ? rest[limit - 1] : undefined;
  return {
    list: rest.slice(0, limit).map(({ record }) => record),
    has_more: Boolean(last),
    next_cursor: last ? Buffer.from(last.place).toString('base64url') : '',
  };
}
