/*
 * Tests `PanelsVM` together with `SidePanels`: which panels stay, close or give way when the user
 * acts, the remote configuration changes or the layout differs. Most tests drive a view model from
 * `attachPanels` and compare its state, while others draw the panels and call the closing
 * functions that these were given. `configure` stands in for an answer of the service, and a
 * feature is switched off by leaving its key out of the next answer.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { useListener } from '@/framework/viewModel/useViewModel';
import { buildThreadStub } from '@/im/model/threads';
import type { JsonObject } from '@/imClient/frames';
import { Channel } from '@/imClient/records';
import type { ChannelSearchPanelState } from '@/search/channel/ChannelSearchVM';
import type { PanelLayout } from '../layout/layoutRule';
import { openFullView } from '../threads/threadActions';
import { PanelsVM } from './PanelsVM';
import { SidePanels } from './SidePanels';

afterEach(() => {
  cleanup();
  resetApp();
});

const ALL_ON = { thread_on: 1, messages_search_on: 1 };
const file = { url: 'https://files.test/a.pdf', name: 'a.pdf', extension: 'pdf' };

async function configure(reply: JsonObject) {
  // The reply serves one `get` only, so each configuration needs its own call.
  vi.spyOn(ZERuv.apiClient, 'get').mockResolvedValueOnce(reply);
  await ZERuv.remoteConfig.requestConfig();
}

/** The panels of a group, and the `onClose` that each supplied panel got last. */
function attachPanels() {
  // An entry appears only once its panel has been drawn, because `supply` fills it when the panel
  // is called.
  const closers: Record<string, (() => void) | undefined> = {};
  const supply = (name: string) => (param: { onClose?(): void }) => {
    closers[name] = param.onClose;
    return <p>{name}</p>;
  };
  const { endpoints } = ZERuv;
  endpoints.registerChannelSearchPanel('test', supply('search'));
  endpoints.registerFilePreviewPane('test', supply('preview'));
  endpoints.registerChatSummaryPanel('test', supply('summary'));
  endpoints.registerChatWebhookIssuePreview('test', supply('issue'));
  const panels = new PanelsVM(new Channel('launch', 2));
  // `attach` returns its own undoing, which is run when the test ends.
  onTestFinished(panels.attach(document.body));
  return { panels, closers };
}

function Panels({ panels }: { panels: PanelsVM }) {
  // Draws again when the view model changes, which `SidePanels` does not do by itself.
  useListener(panels);
  return <SidePanels panels={panels} view={undefined} />;
}

it.each([
  ['is deleted', (panels: PanelsVM) => panels.dropThread(buildThreadStub('t1', 'launch', 'launch____t1', 'T1'))],
  ['gives way to the list', (panels: PanelsVM) => panels.selectThread(undefined)],
])('closes the preview of a thread’s file when the thread %s, and leaves another', async (_, leaveThread) => {
  await configure(ALL_ON);
  const { panels } = attachPanels();
  // The first file comes from the thread and must close with it; the second comes from the group
  // and must stay when the thread is left.
  for (const [sourceChannelId, sourceChannelType, isLeft] of [
    ['launch____t1', 5, false],
    ['launch', 2, true],
  ] as const) {
    panels.openThread('launch____t1', 'T1');
    panels.previewFile({ ...file, sourceChannelId, sourceChannelType });
    leaveThread(panels);
    expect([panels.state.activeThread, !!panels.state.previewFile]).toEqual([undefined, isLeft]);
  }
});

it('closes what the service switches off, and keeps a preview', async () => {
  await configure(ALL_ON);
  const { panels } = attachPanels();
  panels.openSearch();
  panels.previewSearchHit(file);
  // An unrelated key changes while search stays on, so the hit's preview must remain the very same
  // object.
  await configure({ ...ALL_ON, mail_on: 1 });
  expect(panels.state.channelSearchPreviewFile).toBe(file);
  // Now search is off, and both the search and the preview of its hit have to go.
  await configure({ thread_on: 1 });
  expect(panels.state).toEqual({});

  panels.toggleThreads();
  panels.previewFile(file);
  // Threads are switched off underneath an open file: the file stays, but `hasThreads` turns
  // false.
  await configure({ mail_on: 1 });
  expect([panels.state.previewFile, panels.hasThreads]).toEqual([file, false]);
  panels.close();
  expect(panels.hasColumn).toBe(false);
});

it('offers threads with a late first configuration, and never leaves their column empty', async () => {
  const { panels } = attachPanels();
  const drawn = panels.notifyRevision;
  await configure({ thread_on: 1 });
  expect(panels.notifyRevision).toBeGreaterThan(drawn);

  panels.toggleThreads();
  // The thread list is all that its column shows here, so it stays available until the user closes
  // it, although the service no longer offers threads.
  await configure({});
  expect([panels.hasColumn, panels.hasThreads]).toEqual([true, true]);
  panels.close();
  expect(panels.hasThreads).toBe(false);
});

it('makes way for the conversation, but leaves what stands beside it', async () => {
  await configure(ALL_ON);
  const { panels } = attachPanels();
  const openings = {
    thread: () => panels.openThread('launch____t1', 'T1'),
    preview: () => panels.previewFile({ ...file, sourceChannelId: 'launch____t1', sourceChannelType: 5 }),
    settings: () => panels.toggleSettings(),
    // The state only needs some target here; nothing is drawn from it.
    issue: () => panels.openWebhookPreview({} as never),
  };
  // Opens the named panels, uncovers the conversation and answers which state fields are still
  // set. The calls share one view model, so each starts from what the last has left: the settings,
  // opened third, also replace the thread that stayed before.
  const afterwards = (layout: PanelLayout, ...names: (keyof typeof openings)[]) => {
    panels.layout = layout;
    document.body.dataset.resizableRightPanelLayout = layout;
    for (const name of names) openings[name]();
    panels.uncover();
    return Object.keys(panels.state).filter((key) => panels.state[key as keyof typeof panels.state]);
  };
  // The attribute sits on the body, which outlives this test.
  onTestFinished(() => {
    delete document.body.dataset.resizableRightPanelLayout;
  });
  expect(afterwards('overlay', 'thread', 'preview')).toEqual([]);
  expect(afterwards('split', 'thread', 'preview')).toEqual(['showThreadPanel', 'activeThread']);
  expect(afterwards('split', 'settings')).toEqual([]);
  expect(afterwards('overlay', 'issue')).toEqual([]);
  expect(afterwards('split', 'issue')).toEqual(['webhookIssuePreviewTarget']);
});

it('brings back the search that made way for its hit, unless the user has ended it', async () => {
  await configure(ALL_ON);
  const { panels } = attachPanels();
  const search = { keyword: 'launch' } as ChannelSearchPanelState;
  // Opens the search, saves its state, runs the steps in the `overlay` layout and opens it again.
  // The answer is the state that the reopened search starts from.
  const reopenAfter = (...steps: (() => void)[]) => {
    panels.openSearch();
    panels.saveSearchState(search);
    panels.layout = 'overlay';
    for (const step of steps) step();
    panels.openSearch();
    return panels.searchState;
  };
  const lookAtHit = () => panels.uncover();
  // Giving way to the conversation and then being closed by an event does not count as the user
  // ending the search. Closing it or turning to the threads does, as the next two cases show.
  expect(reopenAfter(lookAtHit, () => ZERuv.mittBus.emit('vz:close-thread-panel'))).toBe(search);
  expect(reopenAfter(panels.closeSearch)).toBeUndefined();
  expect(reopenAfter(lookAtHit, () => panels.toggleThreads())).toBeUndefined();
});

it('lets a panel that has given way close no other', async () => {
  await configure(ALL_ON);
  const { panels, closers } = attachPanels();
  render(<Panels panels={panels} />);
  const wish = { channelId: 'launch', channelType: 2, summaryPanelView: 'new' } as const;
  // Each key is also the text that the supplied panel draws, so it serves to find the panel on the
  // page.
  const openings = Object.entries({
    search: () => panels.openSearch(),
    preview: () => panels.previewFile(file),
    summary: () => ZERuv.mittBus.emit('vz:toggle-summary-panel', wish),
    issue: () => panels.openWebhookPreview({} as never),
  });
  // The first round draws each panel once, so that `closers` holds a function for every one of
  // them before the second round starts.
  for (const [name, open] of openings) {
    act(open);
    await screen.findByText(name, {}, { timeout: 10_000 });
  }

  for (const [name, open] of openings) {
    act(open);
    // These functions belong to panels that are not open now. Calling them must leave the open one
    // alone, and only its own may empty the state.
    for (const [other] of openings) if (other !== name) act(() => closers[other]?.());
    expect(screen.queryByText(name)).not.toBeNull();
    act(() => closers[name]?.());
    expect(panels.state).toEqual({});
  }
});

it('offers the link of an issue that nothing can draw', async () => {
  const sourceUrl = 'https://issues.test/convoy/w/issues/T-1';
  // No issue preview is registered in this test, so the panel has to fall back to a link to
  // `sourceUrl`.
  const panels = new PanelsVM(new Channel('launch', 2));
  panels.openWebhookPreview({ workspaceSlug: 'w', issueIdentifier: 'T-1', sourceUrl });
  expect(panels.state).not.toEqual({});
  render(<Panels panels={panels} />);
  expect(await screen.findByRole('link', {}, { timeout: 10_000 })).toHaveProperty('href', sourceUrl);
});

it('marks a thread as counted only once its full view shows', () => {
  // The mock shows nothing and never reports back, so the test decides when the view counts as
  // shown by calling `onCommitted` itself. Were the note left earlier, a view that never appears
  // would leave it behind for `trackPageOpened`.
  const show = vi.spyOn(ZERuv.endpoints, 'showConversation').mockImplementation(() => {});
  openFullView(buildThreadStub('t', 'g', 'g____t', 'Pricing'));
  expect(ZERuv.shared.pendingSubchannelOpenTracked).toBeUndefined();
  show.mock.calls[0]?.[1]?.onCommitted?.();
  expect(ZERuv.shared.pendingSubchannelOpenTracked).toBe('g____t');
});
