/*
 * Pins the thresholds of the layout rule, the changes between panel states and the arithmetic of a
 * resizable column. The state cases chain functions that return new records, while the width cases
 * drive a PanelWidthVM and read local storage, whose keys they remove so that no later case starts
 * from them.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { buildThreadStub } from '@/im/model/threads';
import { resolveChatLayout } from './layoutRule';
import { PanelWidthVM, SUMMARY_WIDTH } from './PanelWidthVM';
import {
  isPreviewInThreadContext,
  layoutKindOf,
  openChatRightPanel,
  withFilePreview,
  withoutFilePreview,
  withoutThreadPanel,
} from './panelState';

// Each width is on a threshold or one pixel below it. A thread beside a list of 300 splits at
// 1052, as 752 = 432 + 320 is left. A preview at 1163 misses 300 + 864 by one, so the list
// collapses and the whole 1163 is enough to split.
it.each([
  [1052, 300, 'thread', false, 'split'],
  [1051, 300, 'thread', false, 'overlay'],
  [732, 300, 'summary', false, 'overlay'],
  [731, 300, 'thread', true, 'overlay'],
  [752, 0, 'search', false, 'split'],
  [1164, 300, 'threadPreview', false, 'split'],
  [1163, 300, 'threadPreview', false, 'overlay'],
  [1163, 300, 'preview', true, 'split'],
  [863, 300, 'preview', true, 'overlay'],
  [731, 300, 'none', true, 'overlay'],
] as const)(
  'lays out %i px with a list of %i and the panel "%s"',
  (width, list, kind, navigationCollapsed, panelLayout) => {
    expect(resolveChatLayout(width, list, kind)).toEqual({ navigationCollapsed, panelLayout });
  },
);

describe('a file preview', () => {
  const file = { url: 'https://files.test/a.pdf', name: 'a.pdf', extension: 'pdf' };
  const ofThread = { ...file, sourceChannelId: 'g____t', sourceChannelType: 5 };
  const activeThread = buildThreadStub('t', 'g', 'g____t', 'Pricing');
  const thread = openChatRightPanel('thread', { activeThread, threadFromDirectory: true });

  it('returns to the thread panel only when that was open before the first preview', () => {
    // The second preview has to inherit previewHadThreadShell, as the first has already set
    // showThreadPanel whatever was open before.
    const twice = (state: typeof thread) => withFilePreview(withFilePreview(state, file), ofThread);
    expect(withoutFilePreview(twice(thread))).toEqual(thread);
    expect(withoutFilePreview(twice(openChatRightPanel('channelSearch')))).toEqual({});
    expect([layoutKindOf(twice(thread)), layoutKindOf(twice({}))]).toEqual(['threadPreview', 'preview']);
  });

  it('outlives the thread panel behind it, and then has nothing to return to', () => {
    const alone = withoutThreadPanel(withFilePreview(thread, file));
    expect(alone.previewFile).toBe(file);
    expect(withoutFilePreview(alone)).toEqual({});
  });

  it('belongs to the thread only when its file does', () => {
    const states = [withFilePreview(thread, ofThread), withFilePreview(thread, file), withFilePreview({}, ofThread)];
    expect(states.map(isPreviewInThreadContext)).toEqual([true, false, false]);
  });
});

describe('the width of the preview', () => {
  const KEY = 'vz-thread-panel-width';
  afterEach(() => safeLocalStorage.removeItem(KEY));

  it('starts from the stored one, yields to a narrow page and grows back', () => {
    safeLocalStorage.setItem(KEY, '900');
    const vm = new PanelWidthVM(1400, 300);
    const widthIn = (container: number) => {
      vm.measure(container);
      return vm.width;
    };
    // The stored 900 is cut to half of 1400 - 300, so 550 is chosen. A page of 900 leaves 900 -
    // 432 = 468, and at 800 the column's minimum of 432 beats 368. The choice itself stays 550.
    expect([1100, 900, 800, 1100].map(widthIn)).toEqual([550, 468, 432, 550]);
  });

  it('is dragged up to half of the page without a drawing, and stored at the end', () => {
    const vm = new PanelWidthVM(1400, 300);
    vm.measure(1000);
    vm.startDrag();
    const drawn = vm.notifyRevision;
    // Leftward is negative and widens. From at least 432, another 300 passes half of 1000 and is
    // cut to 500.
    vm.dragBy(-300);
    expect([vm.width, vm.notifyRevision, safeLocalStorage.getItem(KEY)]).toEqual([500, drawn, null]);
    vm.endDrag();
    expect(safeLocalStorage.getItem(KEY)).toBe('500');
    vm.reset();
    expect([vm.width, safeLocalStorage.getItem(KEY)]).toEqual([432, '432']);
  });
});

it('gives the summaries all but the least width of the conversation, and never less than their own', () => {
  const vm = new PanelWidthVM(1400, 300, SUMMARY_WIDTH);
  const widest = (container: number) => {
    vm.measure(container);
    vm.startDrag();
    vm.dragBy(-2000);
    return vm.width;
  };
  // The drag asks for far too much, so the limit shows: 760 - 432 = 328, 900 - 432 = 468, then the
  // fixed maximum of 720 instead of 968.
  expect([760, 900, 1400].map(widest)).toEqual([328, 468, 720]);
  vm.reset();
  expect([vm.width, safeLocalStorage.getItem('vz-summary-panel-width')]).toEqual([360, '360']);
  safeLocalStorage.removeItem('vz-summary-panel-width');
});
