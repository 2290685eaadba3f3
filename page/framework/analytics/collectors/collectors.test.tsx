/*
 * Runs the collectors against rendered elements and a stubbed `fetch`, and compares the calls that
 * reach a fake tracker with the expected events. One test covers activations, one pages and
 * exposures, one requests judged by body and status, and the last calls the pattern matching
 * directly.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { buildFetchIndex, FETCH_IGNORE, matchFetchEvent } from '../rules/fetchRules';
import { matchRoute } from '../rules/trackRules';
import { createCollectors } from './createCollectors';

function collect() {
  const tracker = { isEnabled: () => true, track: vi.fn(), pageView: vi.fn(), maybeTrackLaunch() {} };
  const collectors = createCollectors(tracker);
  collectors.install();
  // The second call must change nothing; if it installed the collectors again, events below would
  // be counted twice.
  collectors.install();
  onTestFinished(collectors.uninstall);
  return tracker;
}

it('turns activations into events, by attribute first and by test id second', () => {
  const { track } = collect();
  render(
    <>
      <p data-track="row_opened" data-track-channel-type="2" data-object-id="g1">
        <b>inside</b>
        <i data-track-ignore="">ignored</i>
        <button type="button">native</button>
      </p>
      <p data-testid="mcp-publish-method-bot">
        <b data-testid="no-rule">by rule</b>
      </p>
      <p data-testid="project-create-btn">on another route</p>
    </>,
  );
  // The first click finds the row's attribute, the second is stopped by the ignored region, and
  // the third climbs from a test id without a rule to its parent. The last is expected to give
  // nothing on the test's own path.
  for (const text of ['inside', 'ignored', 'by rule', 'on another route']) fireEvent.click(screen.getByText(text));
  fireEvent.keyDown(screen.getByText('native'), { key: 'Enter' });
  fireEvent.keyDown(screen.getByText('inside'), { key: ' ' });

  const row = ['row_opened', { channel_type: '2', object_id: 'g1' }];
  expect(track.mock.calls).toEqual([row, ['market_publish_method_selected', { method: 'bot' }], row]);
});

it('follows the shown page and reports a visible element once', async () => {
  const { track, pageView } = collect();
  const layout = (shown: string) => (
    <div className="vz-layout-content-left">
      {['/', '/contacts'].map((id) => (
        <div key={id} data-page-id={id} style={{ display: id === shown ? 'block' : 'none' }}>
          <p data-track-view={`seen ${id}`} />
        </div>
      ))}
    </div>
  );
  const { rerender } = render(layout('/'));
  await expect.poll(() => pageView.mock.lastCall).toEqual(['/']);
  rerender(layout('/contacts'));
  await expect.poll(() => pageView.mock.lastCall).toEqual(['/contacts']);
  // Showing the second page changes only a style, while exposures are looked for in added nodes,
  // so `seen /contacts` isn't reported without a rescan.
  expect(track.mock.calls).toEqual([['seen /', {}]]);
});

// An empty `notice` and a `name` both count as present, and `name` wins because its discriminator
// is listed first. The long name makes a body of 65,536 + 11 = 65,547 characters, which is over
// the limit and is not parsed.
it.each([
  ['POST', '/api/v1/friend/apply', {}, 200, 'contact_add_friend_clicked'],
  ['POST', '/api/v1/friend/apply', {}, 400, undefined],
  ['POST', 'https://elsewhere.test/api/v1/friend/apply', {}, 200, undefined],
  ['PUT', '/api/v1/groups/g1', { notice: '', name: 'n' }, 200, 'group_name_edited'],
  ['PUT', '/api/v1/groups/g1', { name: null }, 200, undefined],
  ['PUT', '/api/v1/groups/g1', { name: 'n'.repeat(65_536) }, 200, undefined],
  ['PUT', '/api/v1/users/bo/setting', { save: 1 }, 200, 'conversation_saved_to_contacts'],
  ['PUT', '/api/v1/users/bo/setting', { save: true }, 200, undefined],
  ['PUT', '/convoy/api/v1/issues/7', { title: 't' }, 200, 'task_detail_edited'],
])('judges %s %s by its body and status (%#)', async (method, url, body, status, event) => {
  const response = new Response('', { status });
  const pageFetch = globalThis.fetch;
  onTestFinished(() => void Object.assign(globalThis, { fetch: pageFetch }));
  // The stub must be in place before `collect`, because the wrapper keeps whichever `fetch` it
  // finds when it is installed.
  globalThis.fetch = async () => response;
  const { track } = collect();
  expect(await fetch(url, { method, body: JSON.stringify(body) })).toBe(response);
  expect(track.mock.calls).toEqual(event ? [[event]] : []);
});

it('prefers the most exact pattern, which may silence a wider one', () => {
  const index = buildFetchIndex([
    { method: 'get', path: '/a/:id', event: 'wide' },
    { method: 'GET', path: '/a/own', event: FETCH_IGNORE },
  ]);
  // The empty method is looked up as GET. `/a//1/` has the segments `a` and `1` and fits the wide
  // pattern, while `/a/1/b` has one segment too many.
  expect(['/a//1/', '/a/own', '/a/1/b'].map((path) => matchFetchEvent(index, '', path))).toEqual([
    'wide',
    undefined,
    undefined,
  ]);
  expect(['/skein', '/skein/1', '/skeins'].map((path) => matchRoute(['/d', '/skein'], path))).toEqual([
    true,
    true,
    false,
  ]);
});
