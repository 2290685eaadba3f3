/*
 * Reads and changes two lists kept for each user, favorites and stickers. Adding passes a key,
 * `unique_key` for a favorite and the path for a sticker, and answers with the id that the delete
 * routes take.
 */
import { posix } from 'node:path';
import { favorites, stickers } from '../domain/collections';
import type { Api, Call } from '../http/api';
import { pageOf } from '../http/requestParts';

export function collectionRoutes(api: Api): void {
  api.get('favorite/my', ({ service, uid, query }) =>
    pageOf(favorites.list(service, uid), query, 20).list.map(({ id, createdAt, item }) => ({
      id,
      created_at: createdAt,
      ...item,
    })),
  );

  api.post('favorites', ({ service, uid, body }) => {
    const key = body.text('unique_key');
    const { id } = favorites.add(service, uid, key, {
      type: body.count('type'),
      unique_key: key,
      author_uid: body.optionalText('author_uid') ?? '',
      author_name: body.optionalText('author_name') ?? '',
      payload: body.record('payload'),
    });
    return { id };
  });
  api.delete('favorites/:id', ({ service, uid, param }) => favorites.remove(service, uid, param('id')));

  api.get('sticker/user', ({ service, uid }) => ({
    list: stickers.list(service, uid).map(({ id, item }) => ({ sticker_id: id, ...item })),
  }));
  // Collecting a sticker and adding one share a handler, so both store the same fields.
  api.post('sticker/user', addSticker);
  api.post('sticker/user/collect', addSticker);
  api.delete('sticker/user/:id', ({ service, uid, param }) => stickers.remove(service, uid, param('id')));
}

function addSticker({ service, uid, body }: Call) {
  const path = body.text('path');
  // An empty `format` counts as missing, and then the path decides: `a/cat.GIF` gives `gif`, and a
  // path without an extension gives an empty format.
  const { id, item } = stickers.add(service, uid, path, {
    path,
    format: body.optionalText('format') || posix.extname(path).slice(1).toLowerCase(),
    placeholder: body.optionalText('placeholder') ?? '',
  });
  return { sticker_id: id, ...item };
}
