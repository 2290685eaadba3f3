/*
 * Checks that two mounted lists both end up empty when one of them deletes a sticker for which the
 * service answers 404. Both load the same sticker first; then the stubbed service is switched to
 * one that has none.
 */
import { expect, it, vi } from 'vitest';
import { startCellPage } from '../testing/cellPage';
import { StickerListVM } from './StickerListVM';

it('tells the other lists of a deletion, also of a sticker that was deleted elsewhere', async () => {
  const { fetch } = startCellPage({ '/v1/sticker/user': () => Response.json({ list: [{ sticker_id: '7' }] }) });
  const [chat, thread] = [new StickerListVM(), new StickerListVM()];
  for (const vm of [chat, thread]) {
    vm.didMount();
    await vm.requestStickers();
  }
  fetch.mockImplementation(async (url) =>
    url.endsWith('/7') ? new Response(null, { status: 404 }) : Response.json({ list: [] }),
  );
  await chat.remove({ sticker_id: '7', path: 'a.png', format: 'png' });
  // The deletion waits for the first list's reload at most, so the second one has to be polled
  // for.
  await vi.waitFor(() => expect([chat, thread].map(({ stickers }) => stickers)).toEqual([[], []]));
  for (const vm of [chat, thread]) vm.didUnMount();
});
