import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { rightPane } from '@/framework/leaving/places';
import '@/framework/leaving/guardPageEnd';
import type { OverlayHost } from '@/framework/registry/slots';
import type { DocForwardRequest, GrantResult } from '@/im/services/overlayHost';
import { syncGroupDisbandState } from '@/imClient/cache/groupDisband';
import { Channel } from '@/imClient/records';
import { runDocForward } from './forward/document/runDocForward';
import { type SurfaceEnvelope, setForwardSurfacePort } from './forward/remote/surfacePort';
import { click, hostPage } from './testing/hostedPage';

const { service, as } = serveSampleData();

const isDisabled = (name: RegExp) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled;

function documentRequest(changes?: Partial<DocForwardRequest>) {
  return {
    messageTitle: 'Plan',
    link: 'https://docs.test/plan',
    canGrant: true,
    spaceId: SAMPLE_SPACES.acme,
    grantAccess: vi.fn(async (): Promise<GrantResult> => ({ failed: 0 })),
    onResult: vi.fn(),
    onError: vi.fn(),
    ...changes,
  };
}

async function chooseWithGrant(host: OverlayHost, request: DocForwardRequest): Promise<void> {
  act(() => void host.showConversationSelect(undefined, undefined, request));
  await click('checkbox', 'Ann Lee');
  await click('checkbox', 'Launch');
  await click('checkbox', 'Grant access on forward');
}

test('a document is granted to the reviewed recipients and sent to every target', async () => {
  const host = await hostPage(service(), 'bo');
  await service().fault({ method: 'GET', path: 'robot/space_bots', status: 500, times: 2 });
  const request = documentRequest();
  await chooseWithGrant(host, request);
  await screen.findByText('Could not load Bots. Try again before forwarding.');
  expect(isDisabled(/^Confirm/)).toBe(true);

  await click('button', 'Retry');
  await screen.findByText('2 people / 1 Bot');
  await click('checkbox', 'Helper (selected for Ann Lee)');
  // The untick outlives a new review that still has the bot.
  await click('checkbox', 'Launch');
  await click('checkbox', 'Launch');
  await screen.findByText('2 people / 0 Bots');
  await click('button', 'Confirm (2)');

  await screen.findByText('Forwarded.');
  expect(request.grantAccess).toHaveBeenCalledExactlyOnceWith(['ann', 'bo'], 'reader');
  await waitFor(() => expect(request.onResult).toHaveBeenCalledExactlyOnceWith({ sent: 2, failed: 0 }));
  const ann = await as('ann', SAMPLE_SPACES.acme);
  for (const id of ['bo', 'launch']) {
    await expect
      .poll(async () => (await ann.conversation(id))?.recents[0]?.payload)
      .toMatchObject({ content: '**Plan**\n[https://docs.test/plan](<https://docs.test/plan>)' });
  }
});

test('a second picker cancels an open one but not a confirmed forward, which a switch of space ends unsent', async () => {
  const host = await hostPage(service(), 'bo');
  const send = vi.spyOn(currentImRuntime().chatManager, 'send');
  let grant = (_result: GrantResult) => {};
  const request = documentRequest({
    grantAccess: vi.fn(() => new Promise<GrantResult>((resolve) => (grant = resolve))),
  });
  const [first, last] = [vi.fn(), vi.fn()];
  act(() => void host.showConversationSelect(undefined, undefined, undefined, first));
  await chooseWithGrant(host, request);
  expect(first).toHaveBeenCalledOnce();
  await screen.findByText('2 people / 1 Bot');
  await click('button', 'Confirm (2)');
  await waitFor(() => expect(request.grantAccess).toHaveBeenCalled());

  act(() => void host.showConversationSelect(undefined, undefined, undefined, last));
  ZERuv.shared.currentSpaceId = SAMPLE_SPACES.blueLab;
  grant({ failed: 0 });
  await waitFor(() => expect(request.onError).toHaveBeenCalled());
  cleanup();
  expect(request.onError).toHaveBeenCalledExactlyOnceWith(new Error('Forward source invalidated after grant'));
  expect([send, request.onResult, last].map((spy) => vi.mocked(spy).mock.calls.length)).toEqual([0, 0, 1]);
});

test('a disbanded target gets no access and counts as failed, and a refusal before a send ends the forward', async () => {
  await hostPage(service(), 'bo');
  const chosen = [new Channel('design', 2), new Channel('launch', 2)];
  syncGroupDisbandState(currentImRuntime(), new Channel('design', 2));
  const send = vi.spyOn(currentImRuntime().chatManager, 'send');
  const request = documentRequest({ shareAsCard: true, docId: 'plan' });
  const result = await runDocForward(chosen, { role: 'writer', botUids: ['helper'] }, request, () => false);
  expect(result).toEqual({ sent: 1, failed: 1 });
  expect(request.grantAccess).toHaveBeenCalledExactlyOnceWith(['ann', 'bo'], 'writer');
  expect(send.mock.calls[0]?.[0].encodePayload()).toMatchObject({ type: 18, doc_id: 'plan', permission: 'writer' });
  await screen.findByText('Failed to forward to 1 of 2 targets.');

  const refusing = documentRequest({ beforeSend: () => Promise.reject(new Error('locked')) });
  await expect(runDocForward(chosen, undefined, refusing, () => false)).rejects.toThrow('locked');
  expect(send).toHaveBeenCalledOnce();
});

test('a selected search hit stays in view after its search, and a switch of space empties the selection', async () => {
  const host = await hostPage(service(), 'ann');
  ZERuv.searchChatCandidates = async () => [{ chat_id: 'far', chat_type: 'group', name: 'Far away' }];
  act(() => void host.showConversationSelect());
  await click('tab', 'All groups');
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'far' } });
  await click('checkbox', 'Far away');
  ZERuv.searchChatCandidates = vi.fn(() => new Promise<never>(() => {}));
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'far a' } });
  await vi.waitFor(() => expect(ZERuv.searchChatCandidates).toHaveBeenCalled());
  screen.getByRole('checkbox', { name: 'Far away' });
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: '' } });
  await screen.findByRole('checkbox', { name: 'Design' });
  expect(screen.queryByRole('checkbox', { name: 'Far away' })).toBeNull();
  within(screen.getByRole('region', { name: '1 selected' })).getByText('Far away');
  await click('button', 'Remove');
  expect(isDisabled(/^Confirm$/)).toBe(true);

  await click('checkbox', 'Design');
  ZERuv.shared.currentSpaceId = SAMPLE_SPACES.blueLab;
  act(() => ZERuv.mittBus.emit('conversation-list-refreshed'));
  screen.getByRole('region', { name: 'None selected' });
  expect(screen.queryByRole('checkbox', { name: 'Design' })).toBeNull();
});

test('a choice is asked about before the page is left, unless that follows from it', async () => {
  const host = await hostPage(service(), 'ann');
  const [elsewhere, chosen] = [vi.fn(), vi.fn()];
  act(() => void host.showConversationSelect(() => rightPane.leave(chosen)));
  await click('checkbox', 'Design');
  act(() => rightPane.leave(elsewhere));
  await click('button', 'Stay');
  await click('button', 'Confirm (1)');
  expect([elsewhere, chosen].map((left) => left.mock.calls.length)).toEqual([0, 1]);
});

function installSurface(isReachable = true) {
  const envelopes: SurfaceEnvelope[] = [];
  let listener: ((message: unknown) => void) | undefined;
  setForwardSurfacePort({
    subscribe(onAction) {
      listener = onAction;
      return () => (listener = undefined);
    },
    publish(envelope) {
      envelopes.push(envelope);
      if (!isReachable) throw new Error('gone');
    },
  });
  onTestFinished(() => setForwardSurfacePort(undefined));
  const send = (action: object, changes?: object) => listener?.({ ...envelopes.at(-1), action, ...changes });
  return { envelopes, send, model: () => envelopes.at(-1)?.model };
}

test('a remote surface confirms only the selection that it has seen', async () => {
  const host = await hostPage(service(), 'ann');
  const { envelopes, send, model } = installSurface();
  const onFinished = vi.fn();
  act(() => void host.showConversationSelect(onFinished));
  await waitFor(() => expect(model()?.loading).toBe(false));
  expect([screen.queryByRole('dialog'), envelopes[0]?.revision]).toEqual([null, 1]);

  const toggle = (channelID: string) => ({ type: 'toggle', channelID, channelType: 2 });
  await act(async () => send(toggle('design')));
  await act(async () => {
    send(toggle('everyone'), { id: 'another session' });
    send(toggle('everyone'), { revision: 1000 });
    send(toggle('not listed'));
    send({ type: 'tab', value: 'no tab' });
    send(toggle('launch'));
    send({ type: 'confirm' });
  });
  expect(model()).toMatchObject({ selectedIDs: ['design', 'launch'], activeTab: 'recent', locale: 'en-US' });
  send({ type: 'confirm' }, { revision: envelopes.length - 1 });
  expect(onFinished).not.toHaveBeenCalled();

  await act(async () => send({ type: 'confirm' }));
  expect(onFinished).toHaveBeenCalledExactlyOnceWith([new Channel('design', 2), new Channel('launch', 2)]);
  expect(envelopes.filter((envelope) => !envelope.model)).toEqual([envelopes.at(-1)]);
});

test('a surface that can’t be reached cancels the picker', async () => {
  const host = await hostPage(service(), 'ann');
  installSurface(false);
  const onCancel = vi.fn();
  act(() => void host.showConversationSelect(undefined, undefined, undefined, onCancel));
  await waitFor(() => expect(onCancel).toHaveBeenCalledOnce());
});

test('the newest request decides whose profile shows, and a bot has one until bots get a view of their own', async () => {
  const host = await hostPage(service(), 'ann');
  const { endpoints } = ZERuv;
  const show = (...uids: string[]) => act(async () => void uids.map((uid) => host.showUserInfo(uid)));
  await show('bo');
  expect(screen.queryByRole('dialog')).toBeNull();

  endpoints.registerUserInfoPanel(({ uid }) => `Profile of ${uid}`);
  endpoints.registerUserInfoRouter(({ uid }) => (uid === 'slow' ? Promise.resolve().then(() => false) : true));
  await show('slow', 'helper', 'iwh_1');
  expect(screen.getByRole('dialog').textContent).toBe('Profile of helper');

  endpoints.registerBotDetail(({ uid }) => <h2>Bot {uid}</h2>);
  await show('helper');
  screen.getByRole('heading', { name: 'Bot helper' });
  expect(screen.queryByRole('dialog')).toBeNull();
});
