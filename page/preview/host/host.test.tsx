/*
 * Tests the dealings with an embedding host against a fake one: which locators are refused, how
 * answers become outcomes, that a replaced request stays dead, and what the placeholder reports.
 * Each fake comes with a takeover of its own, so no active request passes from one test to the
 * next. Only the last test renders the placeholder; the others call the parser or the takeover
 * directly.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { t } from '@/framework/text/i18n';
import { HostFilePreviewSlot } from './HostFilePreviewSlot';
import { HostTakeover } from './HostTakeover';
import { type HostPreviewLayout, parseMessageAttachmentLocator } from './hostRecords';

/**
 * The message ID and the index are the highest that pass, 2^63 - 1 and 4095. Two of the refused
 * rows go one beyond them.
 */
const PLACE = { messageId: '9223372036854775807', messageSeq: 1, attachmentIndex: 4095 };
const LOCATOR = { kind: 'message-attachment', channelId: 'design', channelType: 2, ...PLACE };
/**
 * The same attachment as `LOCATOR`, under the field names of a file.
 */
const FILE = { url: '', name: '', extension: '', sourceChannelId: 'design', sourceChannelType: 2, ...PLACE };

function fakeHost(answer: () => Promise<unknown>) {
  const host = {
    openFilePreview: answer,
    openFilePreviewInPlace: answer,
    setFilePreviewLayout: vi.fn<(layout: HostPreviewLayout) => void>(),
    cancelFilePreview: vi.fn(),
  };
  return { host, takeover: new HostTakeover(host) };
}

// The first check that fails gives the reason, so these rows also fix the order of the checks. A
// Date lacks the fields too, but is stopped by its prototype before they are looked for.
it.each([
  [[], 'Invalid attachment request'],
  [new Date(), 'Invalid attachment record'],
  [{ kind: 'message-attachment' }, 'Missing attachment field'],
  [{ ...LOCATOR, [Symbol()]: 1 }, 'Unexpected attachment field'],
  [Object.defineProperty({ ...LOCATOR }, 'messageSeq', { get: () => 1 }), 'Unexpected attachment field'],
  [{ ...LOCATOR, channelType: 3 }, 'Unsupported attachment source'],
  [{ ...LOCATOR, messageId: '01' }, 'Invalid attachment message ID'],
  [{ ...LOCATOR, messageId: '9223372036854775808' }, 'Invalid attachment message ID'],
  [{ ...LOCATOR, channelId: 'design ' }, 'Invalid attachment identifier'],
  [{ ...LOCATOR, attachmentIndex: 4096 }, 'Invalid attachment index'],
])('refuses locator %# with its reason', (value, reason) => {
  expect(() => parseMessageAttachmentLocator(value)).toThrow(reason);
});

// The last column counts the notices of cancelling. A host that declines gets none, while a
// malformed answer leads to one.
it.each([
  [{ status: 'accepted' }, 'taken', 0],
  [{ status: 'unsupported' }, 'fallback', 0],
  [{ status: 'cancelled' }, 'cancelled', 0],
  [{ status: 'accepted', more: 1 }, 'error', 1],
])('takes the answer %j as "%s"', async (answer, outcome, notices) => {
  const { host, takeover } = fakeHost(async () => answer);
  expect(await takeover.tryHostTakeover(FILE)).toBe(outcome);
  await waitFor(() => expect(host.cancelFilePreview).toHaveBeenCalledTimes(notices));
});

it('lets no late answer revive a request that has given way', async () => {
  let accept = () => {};
  const { host, takeover } = fakeHost(() => new Promise((resolve) => (accept = () => resolve({ status: 'accepted' }))));
  const sources = vi.fn();
  takeover.subscribeHostAttachmentPreview(sources);
  const first = takeover.tryHostTakeover(FILE);
  // Lets the microtask pass in which the host is asked; until then `accept` is still the empty
  // function.
  await Promise.resolve();
  // The lowest sequence number is 1, so this file can't be forwarded, yet trying it cancels the
  // first request.
  const invalid = { ...FILE, messageSeq: 0 };
  expect([takeover.canForwardToHost(invalid), await takeover.tryHostTakeover(invalid)]).toEqual([false, 'fallback']);
  await act(async () => accept());
  // The one undefined stems from subscribing. The late acceptance adds no source.
  expect([await first, sources.mock.calls, host.cancelFilePreview.mock.calls.length]).toEqual([
    'cancelled',
    [[undefined]],
    1,
  ]);
});

it('tells the host where its placeholder is, shows its failure, and lets go of the request', async () => {
  const { host, takeover } = fakeHost(async () => ({ status: 'accepted' }));
  // Each element gets this box, which begins 10 pixels left of the window: of its width of 110,
  // 100 can be seen, from x 0 on.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(-10, 20, 110, 50));
  let requestId = '';
  await takeover.tryHostTakeover(FILE, ({ hostPreview }) => (requestId = hostPreview?.requestId ?? ''));
  const { container, unmount } = render(
    <HostFilePreviewSlot requestId={requestId} takeover={takeover} onClose={vi.fn()} />,
  );
  // Reduces a layout to its bounds, or to false if it was sent as invisible.
  const layouts = () => host.setFilePreviewLayout.mock.calls.map(([{ visible, bounds }]) => visible && bounds);

  await waitFor(() => expect(layouts()).toHaveLength(1));
  // One character more than the placeholder shows, so the general text must appear.
  act(() => takeover.publishState({ requestId, phase: 'error', error: 'x'.repeat(1001) }));
  expect(screen.getByRole('alert')).toHaveTextContent(t('base.messageFile.previewFailed'));
  // The container is only an ancestor of the placeholder, but ancestors are watched and measured
  // as well.
  container.hidden = true;
  await waitFor(() => expect(layouts()).toEqual([{ x: 0, y: 20, width: 100, height: 50 }, false]));
  unmount();
  await waitFor(() => expect(host.cancelFilePreview).toHaveBeenCalledWith({ version: 1, requestId }));
});
