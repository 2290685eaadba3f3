/*
 * Tests the market's shared parts by what they show and which callbacks they call, and the classes
 * and functions behind them directly. Components are rendered and pressed, while mocks count the
 * calls, often compared together as one array. Where a state in between matters, the test holds a
 * promise open and settles it itself. Some tests change shared state such as the current space,
 * hence the reset after each one.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { ReviewRequests } from '../client/ReviewRequests';
import type { ListingResult, ReviewRequest } from '../records/reviews';
import { DeleteDialog } from './DeleteDialog';
import { ListingActions } from './ListingActions';
import { MarketCard } from './MarketCard';
import { MarketPage } from './MarketPage';
import { MineTable, type MineTableRow } from './MineTable';
import { toOwnRow } from './ownRows';
import { PagedBody } from './PagedBody';
import { PluginIcon } from './PluginIcon';
import { getDescriptionTooltipStyle, getTagTooltipStyle } from './placement';

afterEach(resetApp);

/**
 * Names come in document order. Without an `aria-label` only the text of the `b` counts, so other
 * words in the button stay out; a button with neither gives undefined.
 */
const buttonNames = (row: HTMLElement) =>
  within(row)
    .getAllByRole('button')
    .map((button) => button.getAttribute('aria-label') ?? button.querySelector('b')?.textContent);

it('opens a card by a press anywhere but on its other button', () => {
  const [onOpen, onPress] = [vi.fn(), vi.fn()];
  render(
    <MarketCard
      label="demo Official"
      title="Demo"
      icon={null}
      description="Text"
      tags={['a', 'b', 'c', 'd', 'e']}
      action={{ label: 'Add', onPress }}
      onOpen={onOpen}
    />,
  );
  fireEvent.click(screen.getByText('Text'));
  fireEvent.click(screen.getByRole('button', { name: 'demo Official' }));
  fireEvent.click(screen.getByRole('button', { name: 'Add' }));
  // The text and the labelled button open the card, which makes two. A third opening would mean
  // that the press on Add had reached the card as well.
  expect([onOpen.mock.calls.length, onPress.mock.calls.length]).toEqual([2, 1]);
  expect(screen.getByLabelText('d, e')).toHaveTextContent('+2');
});

it('opens an expert once, for a mouse by its press and for a finger by its tap', () => {
  const onOpen = vi.fn();
  render(
    <MarketCard label="Demo" title="Demo" icon={null} description="Text" tags={[]} opensOnPress onOpen={onOpen} />,
  );
  const text = screen.getByText('Text');
  // The mock is not cleared between the two pointers, so the counts add up. The mouse opens on
  // pointer down and its click adds nothing: [1, 1]. The finger adds nothing until its click: [1,
  // 2].
  const opened = ['mouse', 'touch'].map((pointerType) => {
    fireEvent.pointerDown(text, { pointerType });
    const byPress = onOpen.mock.calls.length;
    fireEvent.click(text, { detail: 1 });
    return [byPress, onOpen.mock.calls.length];
  });
  expect(opened).toEqual([
    [1, 1],
    [1, 2],
  ]);
});

it('draws letters for an icon that does not load, and an emoji where one is allowed', () => {
  // With no observer nothing can wait for the icon to scroll into view; the test needs the `img`
  // right after the first render.
  vi.stubGlobal('IntersectionObserver', undefined);
  const { container, rerender } = render(<PluginIcon icon="https://a.test/1.png" name="Docker" />);
  fireEvent.error(container.querySelector('img') as Element);
  expect(container).toHaveTextContent('D');
  rerender(<PluginIcon icon="icons/key" name="Docker" />);
  // The anchors demand the letter alone, so a path drawn as text would fail.
  expect(container).toHaveTextContent(/^D$/);
  rerender(<PluginIcon glyphs icon="🗺" name="Docker" />);
  expect(container).toHaveTextContent('🗺');
});

it('begins at the top when other filters bring another list, and stays in place when the same is read again', () => {
  const list = { items: [1], step: 'first', total: 1, hasMore: false } as const;
  const other = { skeleton: null, empty: null, onReachEnd: () => {}, onRetry: () => {} };
  const draw = (status: 'idle' | 'loading', isOutdated: boolean) => (
    <MarketPage>
      <PagedBody {...other} list={{ ...list, status }} isOutdated={isOutdated}>
        Rows
      </PagedBody>
    </MarketPage>
  );
  const { rerender } = render(draw('idle', false));
  const body = screen.getByText('Rows');
  body.scrollTop = 500;
  const placeAfter = (...state: Parameters<typeof draw>) => {
    rerender(draw(...state));
    return body.scrollTop;
  };
  // Each call starts from the place the one before left, so their order matters. Reading the same
  // list again keeps 500, and so does the wait while the old rows are outdated. Only the change
  // back to a current list scrolls to 0.
  const places = [placeAfter('loading', false), placeAfter('loading', true), placeAfter('idle', false)];
  expect(places).toEqual([500, 500, 0]);
});

describe('the table of publications', () => {
  const row = { id: '1', type: 'squad', name: 'Crew' } as const;
  const cells = (given: Partial<MineTableRow>) => {
    render(<MineTable rows={[{ ...row, ...given }]} />);
    return screen.getAllByRole('cell').map(({ textContent }) => textContent);
  };

  it('says what is missing', () => {
    const empty = cells({ versionFrom: '1.0.0' });
    // One text for each of the nine columns. A `versionFrom` without a `version` shows as a dash,
    // while missing counts show as 0.
    expect(empty).toEqual(['CrewExpert Team', '—', '—', '—', '—', '0', '0', '—', '']);
  });

  it('shows a newer version, a platform plugin and a rejection', () => {
    const reason = 'Too vague';
    const shown = cells({
      version: '1.1.0',
      versionFrom: '1.0.0',
      visibility: 'public',
      status: 'rejected',
      rejectReason: reason,
    });
    expect(shown[0]).toContain('Reject reason: Too vague');
    expect([shown[3], shown[4], shown[7]]).toEqual(['v1.0.0 → v1.1.0', 'Everyone', 'Rejected']);
  });

  it('takes a state from its owner, whatever the status says', () => {
    // Without the label this cell would read "Rejected", as in the test before.
    expect(cells({ status: 'rejected', statusLabel: 'Withdrawn', statusTone: 'draft' })[7]).toBe('Withdrawn');
  });

  it('offers the actions that a plugin allows, and only opens while one runs', () => {
    // The order of these keys is the order of the counts compared below.
    const on = { onOpen: vi.fn(), onDelete: vi.fn(), onPublish: vi.fn(), onCancelReview: vi.fn(), onEdit: vi.fn() };
    const plugin = { ...row, visibility: 'space' as const };
    const pending = { pending: { id: 'r1' } as ReviewRequest };
    render(
      <MineTable
        rows={[
          toOwnRow(plugin, undefined, on),
          toOwnRow({ ...plugin, id: '2', displayStatus: 'pending_review' }, pending, on, true),
        ]}
      />,
    );
    const [, draft, busy] = screen.getAllByRole('row') as [HTMLElement, HTMLElement, HTMLElement];
    expect(buttonNames(draft)).toEqual(['Crew', 'Publish Crew', 'Edit Crew', 'Delete Crew']);
    // The plugin has no `reviewId`, so `toOwnRow` takes "r1" from the pending request; without
    // either there would be no cancel action.
    expect(buttonNames(busy)).toEqual(['Crew', 'Cancel the review request for Crew', 'Delete Crew']);
    fireEvent.click(within(draft).getByRole('button', { name: 'Publish Crew' }));
    for (const button of within(busy).getAllByRole('button')) fireEvent.click(button);
    // The single opening comes from the name button of the busy row, whose other two buttons do
    // nothing. Publishing in the draft row must not open it too.
    expect(Object.values(on).map(({ mock }) => mock.calls.length)).toEqual([1, 0, 1, 0, 0]);
    for (const cell of within(draft).getAllByRole('cell')) fireEvent.click(cell);
    // One opening from before and eight from the nine cells: exactly one cell does not open the
    // plugin.
    expect(on.onOpen).toHaveBeenCalledTimes(9);
  });

  it('opens by its name while words are selected, but not by the text that the user selects', () => {
    const onOpen = vi.fn();
    render(<MineTable rows={[{ ...row, description: 'Plans', onOpen }]} />);
    const text = screen.getByText('Plans');
    getSelection()?.selectAllChildren(text);
    fireEvent.click(text, { detail: 1 });
    expect(onOpen).not.toHaveBeenCalled();
    // The words are still selected here, so the name must open regardless of the selection.
    fireEvent.click(screen.getByText('Crew'), { detail: 1 });
    expect(onOpen).toHaveBeenCalledOnce();
    // The selection belongs to the document, not to the rendered table, and could outlast this
    // test.
    getSelection()?.removeAllRanges();
  });
});

describe('the actions of a row', () => {
  const reload = vi.fn();
  // Set anew by each call of `publish`. The later tests settle it right after `actions.publish`,
  // so that method must reach the request before its first wait, or they would settle the promise
  // of an earlier test.
  let answer: { resolve(result: ListingResult): void; reject(failure: Error): void };
  let actions: ListingActions;
  beforeEach(() => {
    reload.mockClear();
    const publish = () =>
      new Promise<ListingResult>((resolve, reject) => {
        answer = { resolve, reject };
      });
    actions = new ListingActions({ reload, publish });
    actions.didMount();
  });

  it('run one at a time, and reload the list even when they fail', async () => {
    const first = actions.publish('a', '1.0.0');
    // The second call has to return while the first is still open. If it queued behind the first,
    // this line would wait forever.
    await actions.publish('a', '1.0.0');
    expect([actions.isBusy('a'), reload.mock.calls.length]).toEqual([true, 0]);
    answer.reject(new Error('Refused'));
    // The call itself resolves although its request was refused; the failure reaches the user as
    // an alert.
    await act(() => first);
    expect([actions.isBusy('a'), reload.mock.calls.length]).toEqual([false, 1]);
    expect(screen.getByRole('alert')).toHaveTextContent('Refused');
  });

  it('tell a user who has left the page, and read no list for them', async () => {
    const pending = actions.publish('c', '1.0.0');
    actions.didUnMount();
    answer.reject(new Error('Too vague'));
    await act(() => pending);
    expect(screen.getByText('Too vague')).toBeVisible();
    expect(reload).not.toHaveBeenCalled();
  });

  it('say nothing once the user is in another space', async () => {
    const pending = actions.publish('b', '1.0.0');
    // The space changes while the request is open. Its answer still ends the busy state but no
    // longer reloads the list.
    ZERuv.shared.currentSpaceId = 'other';
    answer.resolve({ displayStatus: 'published' } as ListingResult);
    await act(() => pending);
    expect([actions.isBusy('b'), reload.mock.calls.length]).toEqual([false, 0]);
  });
});

it('follows the reviews while it may, and forgets those of another space', async () => {
  const list = vi.fn(async () => ({
    items: [{ pluginId: 'a', status: 'pending' }] as ReviewRequest[],
    nextCursor: null,
    total: 3,
  }));
  const reviews = ReviewRequests.ofUser({ enabled: false, list });
  reviews.didMount();
  expect(list).not.toHaveBeenCalled();
  reviews.setEnabled(true);
  await vi.waitFor(() => expect(reviews.total).toBe(3));
  const states = reviews.stateByPlugin;
  // Two reads without a change between them must give the same object, for those who compare by
  // reference.
  expect([states.has('a'), states === reviews.stateByPlugin]).toEqual([true, true]);

  // Only the next request fails, and the total of 3 from the last good answer must survive it.
  list.mockRejectedValueOnce(new Error());
  reviews.refresh();
  await Promise.resolve();
  expect(reviews.total).toBe(3);
  applyImSpaceContext({ space_id: 'b', name: 'B' });
  // Checked without a wait, so the change of space itself must empty the total, not a later
  // answer.
  expect(reviews.total).toBe(0);
  reviews.didUnMount();
});

it('shows a failed deletion in its dialog and tries again', async () => {
  const onDelete = vi.fn().mockRejectedValueOnce(new Error('Still in use')).mockResolvedValueOnce(undefined);
  const [onDeleted, onClose] = [vi.fn(), vi.fn()];
  const texts = { title: 'Delete', question: 'Sure?', cancel: 'Cancel', confirm: 'Yes', failed: 'Failed' };
  render(<DeleteDialog texts={texts} onDelete={onDelete} onDeleted={onDeleted} onClose={onClose} />);
  // The asynchronous `act` lets the rejected promise settle before the dialog is looked at.
  await act(async () => fireEvent.click(screen.getByText('Yes')));
  expect(screen.getByText('Still in use')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
  await act(async () => fireEvent.click(screen.getByText('Yes')));
  expect([onDeleted.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 1]);
});

describe('tooltips', () => {
  const tooltip = { width: 100, height: 300 };
  // In the first case 600 - 60 - 8 = 532 pixels are free above, enough for 300, so the top is 600
  // - 300 - 8 = 292. In the second nothing is free above, so it lies below at 60 + 8 = 68, and the
  // page's edge pushes it from 310 to 300 + 12 = 312. In the third the right edge pulls it back to
  // 800 - 12 - 100 = 688.
  it.each([
    [
      { left: 20, top: 600, bottom: 640 },
      tooltip,
      { contentTop: 60, viewportWidth: 1000, viewportHeight: 1000 },
      { top: 292, maxHeight: 532 },
    ],
    [
      { left: 310, top: 20, bottom: 60 },
      tooltip,
      { pageLeft: 300, viewportWidth: 800, viewportHeight: 600 },
      { left: 312, top: 68, maxWidth: 420 },
    ],
    [{ left: 790, top: 20, bottom: 60 }, tooltip, { viewportWidth: 800, viewportHeight: 600 }, { left: 688 }],
  ])('of a description at %j lie within the page', (anchor, size, bounds, place) => {
    // A partial match, so each case names just the values it is about.
    expect(getDescriptionTooltipStyle(anchor, size, bounds)).toMatchObject(place);
  });

  it('of a tag at the right edge keep to the window', () => {
    const place = getTagTooltipStyle({ left: 380, bottom: 100 }, { viewportWidth: 400, viewportHeight: 600 });
    // The width 400 - 24 = 376 is capped at 360, which leaves 400 - 360 - 12 = 28 for the left
    // edge; the top is 100 + 6.
    expect(place).toEqual({ left: 28, top: 106, maxWidth: 360 });
  });
});
