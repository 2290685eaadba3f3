/*
 * Serves profiles, the caller's own account data, devices, the search for people and the pause of
 * notifications. Handlers read the request, call the domain functions and shape the answer. A
 * change of profile is also sent as commands to the caller and their contacts, so that open
 * windows follow without asking again.
 */
import { command } from '../domain/commands';
import { findDevice } from '../domain/logins';
import { type PauseEnd, pauseRecord, setPause } from '../domain/notificationPause';
import { changePreferences } from '../domain/preferences';
import { profileRecord, userRecord, vercodeOf } from '../domain/profiles';
import { forbidden, invalid, Refusal } from '../domain/Refusal';
import { contactsOf } from '../domain/relations';
import { ChannelType, directRoom } from '../domain/rooms';
import { findUserByEmail, findUserByPhone, getUser, users } from '../domain/users';
import type { Api } from '../http/api';
import type { Fields } from '../http/Fields';
import { preferencesIn } from '../http/requestParts';
import { imAddress } from '../im/ImServer';

const MAX_NAME_LENGTH = 64;

export function userRoutes(api: Api): void {
  api.get('users/:uid', ({ service, uid, param, spaceId }) =>
    profileRecord(service, getUser(service, param('uid')), uid, spaceId),
  );

  api.put('users/:uid/setting', ({ service, uid, param, body }) => {
    // The other user is looked up first and the room is made from the uid found, not from the raw
    // path.
    changePreferences(service, directRoom(uid, getUser(service, param('uid')).uid), uid, preferencesIn(body));
  });

  api.get('users/:uid/im', ({ uid, param, origin }) => {
    // The socket address is given out only for the caller's own uid.
    if (param('uid') !== uid) throw forbidden();
    return { ws_addr: imAddress(origin), wss_addr: '' };
  });

  api.put('user/current', ({ service, uid, body }) => {
    const user = getUser(service, uid);
    const name = body.has('name') ? body.text('name', MAX_NAME_LENGTH).trim() : user.name;
    // This must be settled before the assignment, which overwrites the old name.
    const isRenamed = name !== user.name;
    Object.assign(user, { name, sex: body.optionalFlag('sex') ?? user.sex });

    // The caller is in the audience too, so their other windows learn of the change.
    const audience = [uid, ...contactsOf(service, uid)];
    command(service, audience, 'channelUpdate', { channel_id: uid, channel_type: ChannelType.person });
    // Without an avatarKey the picture is drawn from the name, so only then does a new name change
    // it.
    if (isRenamed && !user.avatarKey) command(service, audience, 'userAvatarUpdate', { uid });
  });

  api.put('user/language', ({ service, uid, body }) => {
    const language = body.text('language');
    if (language !== 'zh-CN' && language !== 'en-US') throw invalid('language');
    getUser(service, uid).language = language;
  });

  api.get('user/devices/:deviceId', ({ service, uid, param }) => {
    const device = findDevice(service, uid, param('deviceId'));
    if (!device) throw new Refusal(400, 'err.server.device.not_found', '设备不存在', 'This device is not known.');
    return { id: device.id, device_id: device.deviceId, device_name: device.name, device_model: device.model };
  });

  // The code carries the vercode, without which whoever scans it could not apply for a friendship.
  // URLSearchParams escapes both values.
  api.get('user/qrcode', ({ service, uid, origin }) => ({
    data: `${origin}/?${new URLSearchParams({ user: uid, vercode: vercodeOf(service, uid) })}`,
  }));

  // Finds by a whole user name, short number, e-mail address or phone number, so that nobody can list the accounts.
  api.get('user/search', ({ service, uid, query }) => {
    const keyword = query.text('keyword').trim();
    // Array includes compares whole values, so part of a name finds nobody. Address and phone
    // number are tried only when no user name or short number fits.
    const user =
      [...users(service).values()].find((other) => [other.uid, other.shortNo].includes(keyword)) ??
      findUserByEmail(service, keyword) ??
      findUserByPhone(service, keyword);
    // Finding nobody is a normal answer with exist 0, not an error.
    return user ? { exist: 1, data: userRecord(service, user, uid) } : { exist: 0 };
  });

  api.get('user/notification-pause', ({ service, uid }) => pauseRecord(service, uid));
  api.put('user/notification-pause', ({ service, uid, body }) => setPause(service, uid, pauseEndIn(body)));
  api.delete('user/notification-pause', ({ service, uid }) => setPause(service, uid, null));
}

/**
 * Reads the end of a pause in one of three forms, and the first that is present wins: manual, a
 * duration from now, or a point in time. A time is returned in milliseconds since 1970.
 */
function pauseEndIn(body: Fields): PauseEnd {
  if (body.optionalText('mode') === 'manual') return 'manual';
  if (body.has('duration')) {
    // Takes 1 to 9999 minutes or hours: "30m" gives 30 × 60,000 = 1,800,000 ms. "0m" and "90s" do
    // not match, the empty array leaves amount undefined, and the duration is refused.
    const [, amount, unit] = /^([1-9]\d{0,3})([mh])$/.exec(body.text('duration')) ?? [];
    if (!amount) throw invalid('duration');
    return Date.now() + Number(amount) * (unit === 'h' ? 3_600_000 : 60_000);
  }
  const end = Date.parse(body.text('paused_until'));
  // Written with a negation because an unreadable date gives NaN, for which every comparison is
  // false. Testing end <= Date.now() would let it through.
  if (!(end > Date.now())) throw invalid('paused_until');
  return end;
}
