/*
 * Runs the global search, its content panel and a single hit row in a DOM, with the API client's
 * `post` replaced and the timers faked. Most tests go through `openSearch`, which renders, lets
 * the first search finish and returns the means to change answers and read the sent bodies. Time
 * moves only through `settle`, so what a test does between two calls happens before any delay has
 * run out. The runtime, its configuration and the registered endpoints are shared, hence the reset
 * after each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { createPortal } from 'react-dom';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp } from '@/framework/testing/testApp';
import { t } from '@/framework/text/i18n';
import { GlobalContentSearchPanel } from '../files/GlobalContentSearchPanel';
import { HitRow } from '../results/HitRow';
import { mapFileHit } from '../service/mapHits';
import { defaultGlobalSearchFilters } from '../service/searchRecords';
import { createGlobalSearchApiDataSource } from './dataSource';
import { GlobalSearch } from './GlobalSearch';
import { type GlobalTab, tabLabelKey } from './tabRules';

const BO = { channel_id: 'bo', channel_type: 1, channel_name: 'Bo Berg', is_external: 0 };
/**
 * Raw records as the service sends them; `onClick` is expected to get them back in this form.
 */
const TEXT = { message_idstr: '1', from_uid: 'bo', timestamp: 1, channel: BO, payload: { type: 1, content: 'Hello' } };

// `void` keeps the hook from returning the `vi` object.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  resetApp();
});

/**
 * Runs the timers of one second and the promises between them, inside `act` so that React has
 * rendered the outcome.
 */
const settle = () => act(() => vi.advanceTimersByTimeAsync(1000));
const choose = (tab: GlobalTab) => fireEvent.click(screen.getByRole('tab', { name: t(tabLabelKey(tab)) }));
const tabs = () => screen.getAllByRole('tab').map((tab) => tab.textContent);

/**
 * Content search is off unless a test turns it on, since the spread props come last. Every path
 * gets the same answer until the test replaces it.
 */
async function openSearch(props: ComponentProps<typeof GlobalSearch> = {}) {
  const post = vi.spyOn(ZERuv.apiClient, 'post').mockResolvedValue({ friends: [BO], messages: [TEXT] });
  const view = render(<GlobalSearch contentSearchEnabled={false} {...props} />);
  await settle();
  return { post, view, field: screen.getByRole('searchbox'), bodies: () => post.mock.calls.map(([, body]) => body) };
}

// Three texts are entered and one is sent. "apa" is still being composed, and the last one is
// unmounted before its delay has passed. The empty keyword is the search on opening.
test('nothing is searched while an input method composes, or once the search has closed', async () => {
  const { view, field, bodies } = await openSearch();
  fireEvent.compositionStart(field);
  fireEvent.change(field, { target: { value: 'apa' } });
  await settle();
  fireEvent.compositionEnd(field, { target: { value: 'a爬' } });
  await settle();
  fireEvent.change(field, { target: { value: 'too late' } });
  view.unmount();
  await settle();
  expect(bodies()).toMatchObject([{ keyword: '' }, { keyword: 'a爬' }]);
});

test('the first tab says that it searches, also when it awaits only people and groups', async () => {
  const { post, field } = await openSearch();
  // A promise that never settles holds the search in its loading state.
  post.mockReturnValue(new Promise(() => {}));
  fireEvent.change(field, { target: { value: 'bo' } });
  await settle();
  expect(screen.queryByRole('status', { name: t('base.channelSearch.loading') })).not.toBeNull();
});

test('the first hits wait for each other, but not for long', async () => {
  const { post, field } = await openSearch({ contentSearchEnabled: true });
  const answer = { friends: [BO] };
  // Only this path answers; the other searches stay open for good.
  post.mockImplementation((path) => (path === 'search/global' ? Promise.resolve(answer) : new Promise(() => {})));
  fireEvent.change(field, { target: { value: 'bo' } });
  await settle();
  // One second after the typing the contact is still held back. After two it shows, while the
  // loading text remains for the rest.
  expect(screen.queryByRole('button', { name: 'Bo Berg' })).toBeNull();
  await settle();
  expect(screen.queryByRole('button', { name: 'Bo Berg' })).not.toBeNull();
  expect(screen.queryAllByText(t('base.channelSearch.loading'))).not.toEqual([]);
});

test('the shell has no tabs for documents and the drive', async () => {
  // Both switches of each are needed, the one for the feature and the one for its search.
  Object.assign(ZERuv.remoteConfig, { docsOn: true, docsSearchOn: true, driveOn: true, driveSearchOn: true });
  const { view } = await openSearch();
  expect(tabs()).toHaveLength(7);
  // Stubbed after the first render, so the second one has to read it again.
  vi.stubGlobal('__POWERED_DESKTOP__', true);
  view.rerender(<GlobalSearch />);
  expect(tabs()).toHaveLength(5);
});

test('the search of one conversation lists its messages, and never shows them as files', async () => {
  const onClick = vi.fn();
  const { post, bodies } = await openSearch({ channel: { channelID: 'bo', channelType: 1 }, onClick });
  expect(tabs()).toEqual([t('base.globalSearch.tab.chat'), t('base.globalSearch.tab.files')]);
  fireEvent.click(screen.getByRole('button', { name: /Hello/ }));
  expect(onClick).toHaveBeenCalledWith(TEXT, 'message');

  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The message found before is still held by the search. With the files request failing, it must
  // not turn up under the files tab.
  post.mockRejectedValue(new Error('down'));
  choose('files');
  await settle();
  expect(bodies().at(-1)).toMatchObject({ channel_id: 'bo', only_message: 1, content_type: [8] });
  expect(screen.getByRole('alert').textContent).toContain(t('base.globalSearch.searchFailedRetry'));
  expect(screen.queryAllByRole('listitem')).toEqual([]);
});

test('a click on a contact is dropped when the tab changes before it is known who they are', async () => {
  const onClick = vi.fn();
  // Who the contact is gets asked for on the click, and this makes the asking fail.
  currentImRuntime().config.provider.channelInfoCallback = () => Promise.reject(new Error('down'));
  await openSearch({ onClick, initialState: { searchValue: 'bo' } });
  const click = () => fireEvent.click(screen.getByRole('button', { name: 'Bo Berg' }));
  click();
  // Switched before `settle`, so the click is still waiting for its answer.
  choose('contacts');
  await settle();
  expect(onClick).not.toHaveBeenCalled();
  // The same click without a change of tab goes through, although the lookup fails again. By role
  // only the button in the visible panel is found, as the other panels are hidden.
  click();
  await settle();
  expect(onClick).toHaveBeenCalledExactlyOnceWith(BO, 'contacts');
});

test('a bot of another space shows its details, also before anything is known of it', async () => {
  // Known only once the callback has answered, which is after the click.
  const orgData = { robot: 1, is_external: 1 };
  currentImRuntime().config.provider.channelInfoCallback = async (channel) => ({ channel, title: 'Bo', orgData });
  ZERuv.endpoints.registerBotDetail(({ uid }) => <p>Details of {uid}</p>);
  await openSearch({ initialState: { searchValue: 'bo' } });
  fireEvent.click(screen.getByRole('button', { name: 'Bo Berg' }));
  await settle();
  expect(screen.queryByText('Details of bo')).not.toBeNull();
});

test('the field gets the focus of a button that goes with its tab, and a new keyword lists from the top', async () => {
  const { field } = await openSearch({ initialState: { searchValue: 'bo' } });
  const more = screen.getByRole('button', { name: t('base.globalSearch.all.more') });
  // `fireEvent.click` does not move the focus as a real press does.
  more.focus();
  fireEvent.click(more);
  // Soft, so that the scrolling below is checked even if this fails.
  expect.soft(document.activeElement).toBe(field);

  const scroller = () => screen.getByRole('list').parentElement as HTMLElement;
  scroller().scrollTop = 500;
  fireEvent.change(field, { target: { value: 'b' } });
  await settle();
  expect(scroller().scrollTop).toBe(0);
});

test.each([
  ['messages', (message_seq: number) => ({ result_type: 'message', message: { message_seq, snippet: 'Hello' } })],
  ['files', (message_seq: number) => ({ message_seq, file_name: 'Hello' })],
] as const)('a press on one of all %s leads to its chat, if it has a place there', async (tab, hit) => {
  // The hit with sequence 0 has no place in its chat; the one with 7 has.
  vi.spyOn(ZERuv.apiClient, 'post').mockResolvedValue([hit(0), hit(7)]);
  const props = { filters: defaultGlobalSearchFilters(), dataSource: createGlobalSearchApiDataSource() };
  const locate = vi.fn();
  render(<GlobalContentSearchPanel {...props} isActive tab={tab} keyword="" onLocateMessage={locate} />);
  await settle();
  const rows = screen.getAllByText('Hello');
  expect(rows).toHaveLength(2);
  // Both rows are pressed, yet one call is expected from this: the row without a place ignores it.
  for (const row of rows) fireEvent.click(row);
  // By keyboard.
  const way = tab === 'files' ? /Hello/ : t('base.channelSearch.locateToChat');
  // `getByRole` throws on two matches, so this also proves that the row without a place offers no
  // button. Its click is the second expected call.
  fireEvent.click(screen.getByRole('button', { name: way }));
  expect(locate.mock.calls).toMatchObject([[{ messageSeq: 7 }], [{ messageSeq: 7 }]]);
});

// The link, the button and a portal's content all lie within the row for React, whose events
// bubble through portals although the DOM node is elsewhere. A press that ends a text selection
// must not count either.
test('a press on a hit leads to its message, unless it was meant for something else', () => {
  const hit = { message_seq: 7, message_id: '1', sender_id: 'bo', channel_id: 'bo', channel_type: 1 };
  const item = mapFileHit(hit, { channelId: 'bo', channelType: 1 });
  const locate = vi.fn();
  render(
    <HitRow item={item} keyword="" getSender={(uid) => ({ uid, name: 'Bo' })} onLocate={locate}>
      <p>Words</p>
      <a href="/">Address</a>
      <button type="button">Picture</button>
      {createPortal(<p>Its viewer</p>, document.body)}
    </HitRow>,
  );
  const press = (text: string) => fireEvent.click(screen.getByText(text));
  for (const text of ['Address', 'Picture', 'Its viewer']) press(text);
  getSelection()?.selectAllChildren(screen.getByText('Words'));
  press('Words');
  expect(locate).not.toHaveBeenCalled();

  // The same press on the same words now leads to the message, so it was the selection that held
  // it back.
  getSelection()?.removeAllRanges();
  press('Words');
  expect(locate).toHaveBeenCalledExactlyOnceWith(item);
});
