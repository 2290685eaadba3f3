/*
 * Tests the view models without rendering, with services replaced by mocks. Most tests mount a
 * view model by hand, let the mocked answers arrive with `settled`, and compare the state. The
 * cases centre on timing: actions that overlap, answers that come after a change of space or after
 * leaving, and lists that fail apart.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import type { ReviewRequest } from '../records/reviews';
import { PolicyVM } from './PolicyVM';
import { ReviewQueueVM } from './ReviewQueueVM';
import { SpaceRoleVM } from './SpaceRoleVM';

// Every test starts in space 'a', which the tests on leaving and on changing the space rely on.
beforeEach(() => signInApp({ uid: 'ann', token: 't', spaceId: 'a' }));
afterEach(() => resetApp());

/**
 * A timer fires only after the promise callbacks already queued, so mocks that answer at once are
 * done by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const requestOf = (id: string, status: string, submittedAt = '2025') => ({ id, status, submittedAt }) as ReviewRequest;

/**
 * Mounts a queue in which each status holds one request, except 'canceled', which has none. The
 * rejected one is dated later than the rest, so the order of the processed tab can be checked.
 * `change` replaces single calls of the service.
 */
function openQueue(change: object = {}) {
  const api = {
    listReviewRequests: vi.fn(async (_mode: string, { status }: { status: string }) => ({
      items: status === 'canceled' ? [] : [requestOf(`${status}-1`, status, status === 'rejected' ? '2026' : '2025')],
      nextCursor: null,
      total: 1,
    })),
    approveReview: vi.fn(async () => {}),
    rejectReview: vi.fn(async () => {}),
    delistPlugin: vi.fn(),
    ...change,
  };
  const vm = new ReviewQueueVM(api as never);
  vm.didMount();
  return { vm, api };
}

it('takes one decision at a time, and ends it when the lists are fresh', async () => {
  const { vm, api } = openQueue();
  await settled();
  const [request] = vm.requests;
  if (!request) throw new Error('Nothing waits');
  vm.approve(request);
  // The second call finds `busyId` set and sends nothing. Hence one approval, and two list
  // requests: one on mounting and one after the decision.
  vm.approve(request);
  expect(vm.busyId).toBe(request.id);
  await settled();
  expect([api.approveReview.mock.calls.length, api.listReviewRequests.mock.calls.length, vm.busyId]).toEqual([
    1,
    2,
    undefined,
  ]);
  vm.didUnMount();
});

it('shows nothing of the space before, neither then nor later', async () => {
  const { vm } = openQueue({ approveReview: () => Promise.reject(new Error('Too late')) });
  await settled();
  const [request] = vm.requests;
  if (request) vm.approve(request);
  // The change comes before the refusal is handled, so the rows and `busyId` must be gone at once.
  // The late 'Too late' then meets another context and must not reach `error`.
  applyImSpaceContext({ space_id: 'b', name: 'B' });
  expect([vm.requests, vm.busyId]).toEqual([[], undefined]);
  await settled();
  expect(vm.error).toBe('');
  vm.didUnMount();
});

it('tells a reviewer who has left the page that a decision has failed', async () => {
  const { vm } = openQueue({ approveReview: () => Promise.reject(new Error('Withdrawn')) });
  await settled();
  const told = noteToldFailures();
  const [request] = vm.requests;
  if (request) vm.approve(request);
  // The page is left while the approval is still under way. The space remains 'a', so the failure
  // has to be told outside the page.
  vm.didUnMount();
  await settled();
  expect(told).toEqual(['Withdrawn']);
});

it('keeps the processed lists that load when one of them fails', async () => {
  const { vm, api } = openQueue();
  await settled();
  const list = api.listReviewRequests.getMockImplementation();
  // Only the 'canceled' list fails; the others still go to the earlier implementation. The rows of
  // both remaining lists are expected, newest first, next to the message of the failed one.
  api.listReviewRequests.mockImplementation(async (mode, options) => {
    if (options.status === 'canceled') throw new Error('Down');
    return (await list?.(mode, options)) as never;
  });
  vm.selectTab('handled');
  await settled();
  expect([vm.requests.map(({ id }) => id), vm.loadError]).toEqual([['rejected-1', 'approved-1'], 'Down']);
  vm.didUnMount();
});

it('leaves automatic review on until the service has switched it off', async () => {
  const updateReviewPolicy = vi
    .fn()
    .mockRejectedValueOnce(new Error('Busy'))
    .mockResolvedValue({ isAutoApproveEnabled: false });
  const getReviewPolicy = vi.fn(async () => ({ isAutoApproveEnabled: true }));
  const vm = new PolicyVM({ getReviewPolicy, updateReviewPolicy });
  vm.didMount();
  await settled();
  vm.press(false);
  // Pressing only opens the question; nothing is sent before `save`.
  expect([vm.isAsking, updateReviewPolicy.mock.calls.length]).toEqual([true, 0]);
  vm.save(false);
  await settled();
  // The first save is refused with 'Busy': the question stays open and the setting remains true.
  // The renewal that follows clears the message.
  expect(vm).toMatchObject({ isAsking: true, saveError: 'Busy', isAutomatic: true });
  vm.renew();
  await settled();
  expect(vm.saveError).toBe('');
  // This read begins before the save but answers a timer turn later, still with true. The saved
  // false must win over it, and the second `settled` below leaves time for the late answer.
  getReviewPolicy.mockImplementationOnce(async () => {
    await settled();
    return { isAutoApproveEnabled: true };
  });
  vm.renew();
  vm.save(false);
  await settled();
  await settled();
  expect(vm).toMatchObject({ isAsking: false, saveError: '', isAutomatic: false });
  vm.didUnMount();
});

it('takes the role from a change of space that tells it, and asks otherwise', async () => {
  const load = vi.fn(async () => [{ space_id: 'a', role: 0 }]);
  const vm = new SpaceRoleVM(load as never);
  vm.didMount();
  await settled();
  expect([vm.role, vm.isReviewer, vm.isLoading]).toEqual([0, false, false]);
  // The current space has to be set before the event, since the listener compares the two and
  // would otherwise look the role up.
  ZERuv.shared.currentSpaceId = 'b';
  bus.emit('space-changed', { space_id: 'b', name: 'B', role: 2 });
  load.mockRejectedValueOnce(new Error('Offline'));
  vm.renew();
  await settled();
  // Two lookups: the one on mounting and the renewal that failed. The event itself needed none,
  // and the failure left role 2 in place.
  expect([vm.isReviewer, load.mock.calls.length]).toEqual([true, 2]);
  // Without a role in the event a third lookup follows. Its list knows only space 'a', so the role
  // in 'b' ends up undefined.
  bus.emit('space-changed', { space_id: 'b', name: '' });
  await settled();
  expect([vm.role, load.mock.calls.length]).toEqual([undefined, 3]);
  vm.didUnMount();
});
