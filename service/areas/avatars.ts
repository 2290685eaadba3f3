/*
 * Serves the pictures of users, groups and spaces, and takes uploads for users and groups. A user
 * or group with a stored avatar key gets that object, and one without gets an SVG drawn from its
 * data, so a missing upload is no error. Both uploads check the right to change the picture first,
 * then store the image, and only then point the record at the new key.
 */
import { drawGroupAvatar } from '@shared/groupAvatar';
import { drawAvatar, firstCharacter, hueOf, initialsOf } from '../domain/avatarPicture';
import { command } from '../domain/commands';
import { changeGroup } from '../domain/groupChanges';
import { getGroup, requireRole } from '../domain/groups';
import { forbidden } from '../domain/Refusal';
import { contactsOf } from '../domain/relations';
import { withoutSpacePrefix } from '../domain/rooms';
import { getSpace } from '../domain/spaces';
import { getUser, users } from '../domain/users';
import { webhookNameOf } from '../domain/webhooks';
import type { Api, OpenCall } from '../http/api';
import { objectResponse } from '../http/objectResponse';
import { storeUploadedImage } from '../http/uploadedImage';

const MAX_AVATAR_BYTES = 5 * 1024 * 1024;
const GROUP_AVATAR_SIZE = 136;

/** Clients change the address when they hear of a new picture; this bounds how long one that didn't hear is behind. */
const CACHING = { 'cache-control': 'max-age=300' };

/** The pictures are open to all, because an image element sends no token. */
export function avatarRoutes(api: Api): void {
  api.open.get('users/:uid/avatar', (call) => {
    // The webhook is tried first, with the id as it stands in the path. The space prefix comes off
    // only for the user lookup.
    const webhookName = webhookNameOf(call.service, call.param('uid'));
    if (webhookName) return drawn(call, initialsOf(webhookName), undefined);
    const { uid, name, robot, avatarKey } = getUser(call.service, withoutSpacePrefix(call.param('uid')));
    if (avatarKey) return objectResponse(call, avatarKey, CACHING);
    // The hue of a person derives from the uid, so a change of name leaves it alone. A robot gets
    // none, like a webhook.
    return drawn(call, initialsOf(name), robot ? undefined : hueOf(uid));
  });

  api.open.get('groups/:no/avatar', (call) => {
    const { no, name, isNamed, avatarKey, avatarText, avatarColor } = getGroup(call.service, call.param('no'));
    if (avatarKey) return objectResponse(call, avatarKey, CACHING);
    const design = { avatarText, colorIndex: avatarColor, colorSeed: no, name, nameAsFallback: isNamed };
    return svgResponse(call, drawGroupAvatar(design, GROUP_AVATAR_SIZE));
  });

  api.open.get('organizations/:id/logo', (call) => {
    const { id, name } = getSpace(call.service, call.param('id'));
    return drawn(call, firstCharacter(name), hueOf(id));
  });

  api.post('users/:uid/avatar', async (call) => {
    const { service } = call;
    const uid = call.param('uid');
    // Passes for the caller's own picture and for a user that the caller created, such as a bot.
    // An unknown uid has no creator, so it ends here as forbidden rather than not found.
    if (uid !== call.uid && users(service).get(uid)?.creatorUid !== call.uid) throw forbidden();
    const { key } = await storeUploadedImage(call, 'avatar', MAX_AVATAR_BYTES);
    getUser(service, uid).avatarKey = key;
    // The list starts with the uid itself, so that this user hears of the picture along with the
    // contacts.
    command(service, [uid, ...contactsOf(service, uid)], 'userAvatarUpdate', { uid });
  });

  api.post('groups/:no/avatar', async (call) => {
    const group = getGroup(call.service, call.param('no'));
    // Stands before the upload, or the image of a plain member would be stored and then refused.
    requireRole(group, call.uid, 'manager');
    const { key } = await storeUploadedImage(call, 'avatar', MAX_AVATAR_BYTES);
    changeGroup(call.service, group, call.uid, { avatarKey: key });
  });
}

function drawn(call: OpenCall, text: string, hue: number | undefined): Response {
  return svgResponse(call, drawAvatar(text, hue));
}

function svgResponse({ http }: OpenCall, svg: string): Response {
  return http.body(svg, 200, { 'content-type': 'image/svg+xml; charset=utf-8', ...CACHING });
}
