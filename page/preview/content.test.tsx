/*
 * Tests how a previewed file gets from its address to the screen: reading within a limit,
 * decoding, the hook that loads it, opening and downloading, and the choice of a renderer. The
 * network is replaced by a stub of the global `fetch` in each test that loads something, and the
 * hooks run in `renderHook` without a component around them. Clicks on links and `window.open` are
 * spied on, so that nothing really navigates.
 */
import { renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { readBounded } from '@/framework/rest/readBounded';
import { decodeText } from './decodeText';
import { FileRendererRegistry } from './registry';
import { useFileActions } from './useFileActions';
import { useFileContent } from './useFileContent';

it('stops reading at the limit when no length is announced', async () => {
  const cancel = vi.fn();
  const endless = new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(4)), cancel });
  vi.stubGlobal('fetch', async () => ({ ok: true, headers: new Headers(), body: endless }));
  // The chunks have 4 bytes each: 4 and 8 are within the limit of 8, the third makes 12, and that
  // is the size the error carries.
  await expect(readBounded('/file', 8)).rejects.toMatchObject({ size: 12 });
  expect(cancel).toHaveBeenCalled();
});

// Both rows hold the same two characters, with the bytes of each pair swapped, so one expected
// string serves both.
it.each([
  [0xff, 0xfe, 0x60, 0x4f, 0x7d, 0x59],
  [0xfe, 0xff, 0x4f, 0x60, 0x59, 0x7d],
])('reads the UTF-16 of a Windows program, whose first byte is %i', (...bytes) => {
  expect(decodeText(new Uint8Array(bytes))).toBe('你好');
});

it('never shows one file’s content under another’s address, and aborts what is no longer wanted', async () => {
  const signals: AbortSignal[] = [];
  vi.stubGlobal('fetch', (url: string, { signal }: { signal: AbortSignal }) => {
    signals.push(signal);
    // The second address never answers, so loading is the one state in which it may be drawn.
    return url === '/a' ? Promise.resolve(new Response('aaa')) : new Promise(() => {});
  });
  // A set, because the number of renders doesn't matter. Content of the first file drawn under the
  // second address would show up as an additional entry "/b 3".
  const drawn = new Set<string>();
  const { result, rerender, unmount } = renderHook(
    (url) => {
      const content = useFileContent({ url });
      drawn.add(`${url} ${content.loading ? 'loading' : content.size}`);
      return content;
    },
    { initialProps: '/a' },
  );
  await waitFor(() => expect(result.current.loading).toBe(false));
  rerender('/b');
  unmount();
  expect([[...drawn], signals.at(-1)?.aborted]).toEqual([['/a loading', '/a 3', '/b loading'], true]);
});

it('takes a portal’s page for no file but a page, unless a store calls the file itself one', async () => {
  vi.stubGlobal('fetch', async () => new Response('<p>Sign in</p>', { headers: { 'content-type': 'text/html' } }));
  const link = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  // The body has 14 bytes. The first file announces 99 and is refused, the second is a page by its
  // name, and the third announces just the 14 that arrive.
  const files = [{ name: 'a.txt', size: 99 }, { name: 'a.html' }, { name: 'a.md', size: 14 }];
  const outcomes = files.map(async (named) => {
    const file = { url: '/a', extension: '', ...named };
    const { result } = renderHook(() => useFileContent(file));
    await waitFor(() => expect(result.current.loading).toBe(false));
    await renderHook(() => useFileActions(file)).result.current.download();
    return [result.current.error, result.current.size];
  });
  expect(await Promise.all(outcomes)).toEqual([
    [expect.any(String), 99],
    [undefined, 14],
    [undefined, 14],
  ]);
  // Three downloads are tried, but the refused file must not reach the click on a link.
  expect(link).toHaveBeenCalledTimes(2);
});

it('names the status of a failure that comes with a page', async () => {
  const headers = { 'content-type': 'text/html' };
  vi.stubGlobal('fetch', async () => new Response('<p>Gone</p>', { status: 404, statusText: 'Not Found', headers }));
  const { result } = renderHook(() => useFileContent({ url: '/a', name: 'a.txt' }));
  await waitFor(() => expect(result.current.error).toBe('HTTP 404: Not Found'));
});

it('opens web addresses only, and without a way back', () => {
  // With `noopener` a browser returns null from `window.open`, and so does the stub.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  for (const url of ['javascript:alert(1)', 'https://files.test/a.html']) {
    renderHook(() => useFileActions({ url, name: 'a.html', extension: '' })).result.current.open();
  }
  expect(open.mock.calls).toEqual([['https://files.test/a.html', '_blank', 'noopener,noreferrer']]);
});

it('chooses a renderer by the name before the extension field, and lets a later entry take over', () => {
  const registry = new FileRendererRegistry();
  // The name "a.csv" wins over the field "txt", while ".bashrc" is decided by its field. The last
  // entry is a property that plain objects inherit, which a careless lookup would find.
  const files = [['', 'README.MD'], ['TXT', '.bashrc'], ['txt', 'a.csv'], ['', 'a.tar.gz'], ['constructor']] as const;
  expect(files.map(([extension, name]) => registry.getRenderer(extension, name).type)).toEqual([
    'markdown',
    'text',
    'excel',
    'unknown',
    'unknown',
  ]);

  const renderer = () => null;
  registry.register({ type: 'text', extensions: ['CSV'], renderer, needsFetch: true });
  registry.setFallback(renderer);
  // The extension registered as "CSV" comes back in lower case, behind those that were there
  // before.
  expect(registry.getExtensionsByType('text').join(' ')).toBe('html htm txt log ini conf cfg csv');
  // A fallback supplies something to draw, but doesn't make the type count as one that can be
  // previewed.
  expect([registry.canPreview('mp3'), registry.getRenderer('mp3').renderer]).toEqual([false, renderer]);
});
