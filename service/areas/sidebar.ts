import {
  categoryRecord,
  createCategory,
  deleteCategory,
  getCategory,
  renameCategory,
  sortCategories,
} from '../domain/categories';
import { type FollowList, follow, followListOf, groupChannel, sortFollowed, unfollow } from '../domain/followLists';
import { invalid } from '../domain/Refusal';
import { ChannelType } from '../domain/rooms';
import { syncSidebar } from '../domain/sidebar';
import { getSpace, requireSpaceRole } from '../domain/spaces';
import type { Api, Call } from '../http/api';
import type { Fields } from '../http/Fields';

const MAX_NAME_LENGTH = 100;

/** The caller's list in the space that the path names, else in their current one. */
function listIn({ service, uid, spaceId: currentSpaceId, param }: Call): FollowList {
  const spaceId = param('space') || currentSpaceId;
  if (spaceId) requireSpaceRole(getSpace(service, spaceId), uid);
  return followListOf(service, uid, spaceId);
}

const personIn = (fields: Fields) => ({ id: fields.text('peer_uid'), type: ChannelType.person });
const threadIn = (fields: Fields) => ({ id: fields.text('thread_channel_id'), type: ChannelType.thread });
const nameIn = (body: Fields) => body.text('name', MAX_NAME_LENGTH).trim();

export function sidebarRoutes(api: Api): void {
  api.post('sidebar/sync', (call) => {
    const tab = call.body.text('tab');
    if (tab !== 'follow' && tab !== 'recent') throw invalid('tab');
    return syncSidebar(call.service, listIn(call), tab);
  });
  followRoutes(api);
  categoryRoutes(api);
}

function followRoutes(api: Api): void {
  api.post('follow/dm', (call) => {
    const list = listIn(call);
    const categoryId = call.body.optionalText('category_id');
    follow(call.service, list, personIn(call.body), categoryId ? getCategory(list, categoryId) : undefined);
  });
  api.delete('follow/dm', (call) => unfollow(call.service, listIn(call), [personIn(call.query)]));

  api.post('follow/channel/refollow', (call) =>
    follow(call.service, listIn(call), groupChannel(call.body.text('group_no'))),
  );
  api.post('follow/channel/unfollow', (call) =>
    unfollow(call.service, listIn(call), [groupChannel(call.body.text('group_no'))]),
  );

  api.post('follow/thread', (call) => follow(call.service, listIn(call), threadIn(call.body)));
  api.delete('follow/thread', (call) => unfollow(call.service, listIn(call), [threadIn(call.query)]));

  api.put('follow/sort', (call) => {
    const order = call.body
      .items('items')
      .map((item) => ({ id: item.text('target_id'), type: item.count('target_type'), place: item.count('sort') }))
      .sort((a, b) => a.place - b.place);
    sortFollowed(listIn(call), order, call.body.count('version'));
  });
}

function categoryRoutes(api: Api): void {
  const CATEGORIES = 'spaces/:space/categories';

  api.get(CATEGORIES, (call) => {
    const list = listIn(call);
    return list.categories.map((category) => categoryRecord(list, category));
  });
  api.post(CATEGORIES, (call) => {
    const list = listIn(call);
    return categoryRecord(list, createCategory(list, nameIn(call.body)));
  });
  api.put(`${CATEGORIES}/sort`, (call) => sortCategories(listIn(call), call.body.texts('category_ids')));
  api.put(`${CATEGORIES}/:id`, (call) => renameCategory(listIn(call), call.param('id'), nameIn(call.body)));
  api.delete(`${CATEGORIES}/:id`, (call) => deleteCategory(call.service, listIn(call), call.param('id')));

  api.put('groups/:no/category', (call) => {
    const list = listIn(call);
    follow(call.service, list, groupChannel(call.param('no')), getCategory(list, call.body.text('category_id')));
  });
}
