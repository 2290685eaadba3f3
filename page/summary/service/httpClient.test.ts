/*
 * Runs the service's calls against a stubbed service and checks both ends: the requests that leave
 * the page, and the data or failure that the caller gets. `stubSummary` takes a function that
 * answers a request and returns the list in which the requests are recorded, so a test can also
 * prove that nothing was sent. The cases go from addresses, headers and nulls through failures and
 * login to tracked events, schedules and attention counts. Tests change the shared `ZERuv` state,
 * so a reset follows each of them.
 */
import { afterEach, describe, expect, it, test, vi } from 'vitest';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { isCanceled } from '@/framework/rest/normalizeApiError';
import { resetApp } from '@/framework/testing/testApp';
import { t } from '@/framework/text/i18n';
import { fetchSummaryAttentionCounts } from './calls/attention';
import { addMembers } from './calls/members';
import { editSummary } from './calls/results';
import { buildScheduleTrackProps, getSchedule, toggleSchedule } from './calls/schedules';
import {
  createAgentSummary,
  deleteSummary,
  getSummaryDetail,
  getSummaryShare,
  listSummaries,
  regenerateSummary,
} from './calls/tasks';
import { buildSummaryURL, summaryHttpClient } from './httpClient';
import { SourceType } from './records';
import { envelope, SUMMARY_HOST, stubSummary } from './testing/stubSummary';

// Without it a changed `apiURL` or token would carry over into the next test.
afterEach(resetApp);

describe('a request', () => {
  it('goes to the service’s origin with language, login and space, and gives the data', async () => {
    const requests = stubSummary(() => envelope({ task_id: 12 }));

    // The slash in the id must arrive as "%2F", or the id would become two steps of the path.
    expect(await getSummaryDetail('a/b')).toEqual({ task_id: 12 });
    // A space named by the caller wins, because `fetchSummary` sets the current space only when
    // the header is still missing. The third request shows that this does not last.
    await getSummaryShare('s1', 'other');
    await listSummaries({ page: 1, keyword: undefined });

    expect(buildSummaryURL('x')).toBe(`${SUMMARY_HOST}/summary/api/v1/x`);
    expect(requests.map(({ path }) => path)).toEqual(['summaries/a%2Fb', 'summary-shares/s1', 'summaries?page=1']);
    expect(requests.map(({ headers }) => headers.get('x-space-id'))).toEqual(['acme', 'other', 'acme']);
    expect(requests[0]?.headers.get('token')).toBe('token-1');
    expect(requests[0]?.headers.get('accept-language')).toMatch(/^en-US/);
  });

  it('gives nothing for what the service writes as null, and an empty list for no summaries', async () => {
    // The two nulls are met in different ways. `withoutNulls` drops both fields, and the list call
    // must then put an empty list in place of `items`.
    stubSummary(({ path }) =>
      envelope(path === 'summaries' ? { total: 0, items: null } : { result: { citations: null, content: '' } }),
    );
    expect(await listSummaries({})).toEqual({ total: 0, items: [] });
    expect(await getSummaryDetail(1)).toEqual({ result: { content: '' } });
  });

  it('stays on the page’s own origin while the address is relative', () => {
    // A relative address has no origin to parse, so the base is empty and the path starts at the
    // page's own root.
    ZERuv.apiClient.config.apiURL = '/api/v1/';
    expect(buildSummaryURL('summaries')).toBe('/summary/api/v1/summaries');
  });

  it('never leaves its place for an id that a message brought', async () => {
    const requests = stubSummary(() => envelope({}));
    // As a path step ".." would climb out of the service's path. Encoding does not change dots, so
    // the call has to reject before it sends, which the empty list of requests proves.
    await expect(getSummaryShare('..')).rejects.toThrow();
    expect(requests).toEqual([]);
  });

  it('names of a source only what the service needs', async () => {
    const requests = stubSummary(() => envelope(null));
    const source = { source_type: SourceType.GROUP_CHAT, source_id: 'launch', source_name: 'Launch' };
    await regenerateSummary(1, { topic: 'x', sources: [source] });
    // `source_name` is missing from the body although the caller passed it.
    expect(requests[0]?.body).toEqual({ topic: 'x', sources: [{ source_type: 1, source_id: 'launch' }] });
  });
});

describe('a failure', () => {
  // Longer than the 200 characters that `SummaryFailure` keeps, so the expected message is the
  // first 200 and an ellipsis.
  const long = 'x'.repeat(250);

  // Each row has a name, an answer and the fields that the failure must have at least. A refusal
  // can come with status 200, where the envelope's code alone tells it from a success. The page's
  // own texts stand in where the service sent no words.
  test.each<[string, () => Response, { message: string; status?: number; code?: number | string }]>([
    ['a refusal with status 200', () => envelope(null, 40300, 'Not yours'), { message: 'Not yours', code: 40300 }],
    [
      'a conflict',
      () => Response.json({ code: 40900, message: 'Old' }, { status: 409 }),
      { message: 'Old', status: 409 },
    ],
    [
      'a nested error',
      () => Response.json({ error: { message: 'No' } }, { status: 400 }),
      { message: 'No', status: 400 },
    ],
    ['a bare 404', () => new Response('', { status: 404 }), { message: t('base.api.error.notFound'), status: 404 }],
    ['a web page', () => new Response('<!doctype html>'), { message: t('base.api.error.network'), status: undefined }],
    ['a long message', () => envelope(null, 1, long), { message: `${long.slice(0, 200)}…` }],
    ['no answer', () => Promise.reject(new TypeError()) as never, { message: t('base.api.error.network') }],
  ])('tells of %s what can be shown', async (_name, answer, expected) => {
    // The answer is a function because a response body can be read once, and two calls follow.
    stubSummary(answer);
    await expect(deleteSummary(1)).rejects.toMatchObject(expected);
    await expect(editSummary(1, 'text', 7)).rejects.toMatchObject(expected);
  });

  it('leaves a cancellation as it is', async () => {
    stubSummary(() => envelope({}));
    const signal = AbortSignal.abort();
    // `toSummaryFailure` hands a cancellation on unchanged. Wrapped in a `SummaryFailure` it would
    // look like an error to show.
    expect(isCanceled(await listSummaries({}, { signal }).catch((failure) => failure))).toBe(true);
  });

  it('ends the login that it refuses, but no newer one', async () => {
    // The stub calls whatever `answer` holds at that moment, so the test can change the service's
    // behaviour midway.
    let answer = () => new Response('', { status: 401 });
    stubSummary(() => answer());
    await expect(summaryHttpClient.request({ path: 'summaries' })).rejects.toThrow();
    expect(ZERuv.apiClient.logoutCallback).toHaveBeenCalledOnce();

    // The token changes while the request is under way, as after a new login. The refusal belongs
    // to the token that was sent, so the count of logouts must stay at one.
    answer = () => {
      ZERuv.loginInfo.token = 'token-2';
      return new Response('', { status: 401 });
    };
    await expect(getSummaryDetail(1)).rejects.toMatchObject({ status: 401 });
    expect(ZERuv.apiClient.logoutCallback).toHaveBeenCalledOnce();
  });

  it('is what a saved conversation without a task is, with the code to branch on', async () => {
    let answer = envelope({ task_id: 0 });
    stubSummary(() => answer);
    const save = () => createAgentSummary({ session_id: 's', title: 't' });
    // The envelope reports success here, but a `task_id` of 0 is no task, so the call itself has
    // to fail.
    await expect(save()).rejects.toThrow('create agent summary returned no task_id');
    answer = envelope(null, 40004, 'Nothing');
    await expect(save()).rejects.toMatchObject({ code: 40004 });
  });
});

describe('an event', () => {
  it('is recorded only for a success that has one', async () => {
    const track = vi.spyOn(Zoz.shared, 'track').mockReturnValue();
    let answer = () => envelope({});
    stubSummary(() => answer());
    await addMembers(3, ['bo', 'chen']);
    await toggleSchedule(1, true);
    // The envelope's code makes this a failure although an answer arrived, so no second event may
    // be recorded. `toggleSchedule` above succeeds but names no event.
    answer = () => envelope({}, 40900);
    await addMembers(3, ['bo']).catch(() => undefined);
    expect(track.mock.calls).toEqual([['smart_summary_member_added', { summary_id: 3, added_count: 2 }]]);
  });

  // With weekday 3, 14 days become 14 / 7 = 2 weeks. With `day_of_week` 0 they stay 14 days. A day
  // of the month makes it monthly, and the editor's unit goes before the 7 days of the fields,
  // with its 0 raised to 1.
  test.each([
    [{ interval_days: 14, day_of_week: 3 }, undefined, { frequency_unit: 'week', frequency_n: 2, weekday: 3 }],
    [{ interval_days: 14, day_of_week: 0 }, undefined, { frequency_unit: 'day', frequency_n: 14 }],
    [{ day_of_month: 3, run_time: '09:00' }, undefined, { frequency_unit: 'month', frequency_n: 1, time: '09:00' }],
    [{ interval_days: 7 }, { unit: 'month' as const, every: 0 }, { frequency_unit: 'month', frequency_n: 1 }],
  ])('tells the rhythm of the schedule %o', (fields, editor, expected) => {
    expect(buildScheduleTrackProps(fields, editor)).toMatchObject(expected);
  });
});

test('a schedule is on only when the service says so in one of its ways', async () => {
  // The number 2 and a missing field both count as off, so a plain test for truth would not do.
  const sent = [true, 1, '1', 'true', 2, undefined];
  const answers = sent.map((is_active) => envelope({ is_active }));
  stubSummary(() => answers.shift() ?? envelope({}));
  const items = [];
  // Awaited one by one, so that the results stand in the order of the values sent.
  for (const _ of sent) items.push(await getSchedule(1));
  expect(items.map(({ is_active }) => is_active)).toEqual([true, true, true, false, false, false]);
});

describe('the attention counts', () => {
  const attention = 'summaries/attention';
  const pathsOf = (requests: { path: string }[]) => requests.map(({ path }) => path);

  it('come from the list once the service has shown that it counts nowhere else', async () => {
    const missing = () => new Response('', { status: 404 });
    const requests = stubSummary(({ path }) =>
      path.startsWith(attention) ? missing() : envelope({ attention_count: 2 }),
    );
    await expect(fetchSummaryAttentionCounts({ fresh: true })).resolves.toMatchObject({ attention_count: 2 });
    await fetchSummaryAttentionCounts();
    const list = 'summaries?page=1&page_size=1';
    // The first call asks the attention path, gets a 404 and turns to the list. The second goes
    // straight to the list, so the 404 has been remembered.
    expect(pathsOf(requests)).toEqual([`${attention}?fresh=1`, list, list]);
  });

  // Neither answer shows that the path is missing, so there must be no second request to the list.
  // A count of 2.5 is refused, not rounded.
  it.each([
    ['a server failure', () => new Response('', { status: 500 })],
    ['a broken count', () => envelope({ attention_count: 2.5 })],
  ])('fail after %s', async (_name, answer) => {
    const requests = stubSummary(answer);
    // The service's origin follows `apiURL`, so these calls go to a different origin from the one
    // that answered 404 above.
    ZERuv.apiClient.config.apiURL = 'https://another.example/v1/';
    await expect(fetchSummaryAttentionCounts()).rejects.toThrow();
    expect(requests).toHaveLength(1);
  });
});
