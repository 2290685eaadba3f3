/*
 * Renders summary text through CitationText and checks what a reader meets: the badge labels, the
 * cards behind them, and the hover and click events that are tracked. Each test runs signed in as
 * "ann", builds its citations with cite, and finds badges by their button role. An open card is a
 * dialog, and a glance is a tooltip.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Zoz } from '@/framework/analytics/zoz';
import { setCurrentImChannelInfoCache } from '@/framework/im/currentImChannels';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import type { SummaryCitation } from '../service/records';
import { CitationText } from './CitationText';

// The uid matters below: the chat "ann@bo" resolves to "bo" only for a viewer who is "ann".
beforeEach(() => signInApp({ uid: 'ann', token: 't', spaceId: 'acme' }));
afterEach(() => resetApp());

const cite = (index: number, change: Partial<SummaryCitation> = {}): SummaryCitation => ({
  index,
  source: 'Launch',
  sender: 'Bo',
  content: `Message ${index}`,
  sent_at: '2025-01-06T09:00:00Z',
  channel_id: 'launch',
  channel_type: 2,
  message_seq: index,
  ...change,
});
/**
 * Number 4 is left out on purpose, so that [4] in a text is a marker with no citation behind it.
 */
const citations = [1, 2, 3, 5].map((index) => cite(index));
const labels = () => screen.getAllByRole('button').map(({ textContent }) => textContent);

test('badges count in the order of reading, and stand for runs and ranges', () => {
  const view = render(
    <CitationText content="A [5], b [2] c [5]; d [1] [2]\n[3]. E [1-3] f [4] g [9](x)" citations={citations} />,
  );
  // The first [5] becomes 1, [2] becomes 2 and [1] becomes 3. [1] [2] make one badge, the line
  // break starts another for [3], and [1-3] then repeats the same three numbers as 3,2,4.
  expect(labels()).toEqual(['[1]', '[2]', '[1]', '[3,2]', '[4]', '[3,2,4]']);
  expect(view.container).toHaveTextContent('f [4] g');
  view.rerender(
    <CitationText
      content=" [P1] and [1] "
      citations={citations}
      teamCitations={[{ index: 1, user_id: 'bo', user_name: 'Bo' }]}
      hidePlainCitations
    />,
  );
  expect(labels()).toEqual(['[P1]']);
  view.rerender(<CitationText content=" " />);
  expect(view.container).toHaveTextContent('No summary content');
});

test('a card calls people as the viewer knows them', () => {
  const channel = new Channel('bo', CHANNEL_TYPE_PERSON);
  // The remark has to win over the title and over the names recorded in the citations, so no card
  // may contain "Berg".
  setCurrentImChannelInfoCache({ channel, title: 'Bo Berg', orgData: { remark: 'Captain' } });
  const direct = cite(1, {
    sender_uid: 'bo',
    source: 'Bo Berg',
    channel_id: 'ann@bo',
    channel_type: CHANNEL_TYPE_PERSON,
  });
  const team = [{ index: 1, user_id: 'bo', user_name: 'Bo Berg' }];
  render(<CitationText content="A [1] b [P1]" citations={[direct]} teamCitations={team} />);
  for (const badge of screen.getAllByRole('button')) {
    fireEvent.click(badge);
    expect(screen.getByRole('dialog')).toHaveTextContent(/Captain/);
    expect(screen.getByRole('dialog')).not.toHaveTextContent(/Berg/);
  }
});

test('a citation that names no chat leaves its badge and its card', () => {
  // Without a channel_id, JumpLink returns null; the rest of the card must still be drawn.
  render(<CitationText content="A [1]" citations={[cite(1, { channel_id: undefined, channel_type: 1 })]} />);
  fireEvent.click(screen.getByRole('button'));
  expect(screen.getByRole('dialog')).toHaveTextContent('Message 1');
});

test('a resting pointer shows a glance, and a click pins one card at a time', async () => {
  vi.useFakeTimers();
  const track = vi.spyOn(Zoz.shared, 'track');
  render(<CitationText content="A [1] b [2]" citations={citations} />);
  const [first, second] = screen.getAllByRole('button') as [HTMLElement, HTMLElement];
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  fireEvent.pointerEnter(first);
  // The tooltip is due at 400 ms, so one millisecond earlier it must still be absent.
  await wait(399);
  expect(screen.queryByRole('tooltip')).toBeNull();
  await wait(1);
  expect(screen.getByRole('tooltip')).toHaveTextContent('Source: LaunchMessage 1');
  // Leaving for 150 ms and coming back counts as the same glance, which is why one hover event is
  // expected further down.
  fireEvent.pointerLeave(first);
  await wait(150);
  fireEvent.pointerEnter(first);
  await wait(500);
  expect(screen.getByRole('tooltip')).toBeVisible();

  fireEvent.click(first);
  expect(screen.getByRole('dialog', { name: 'Citation [1]' })).toHaveTextContent('Open original →');
  fireEvent.click(second);
  expect(screen.getByRole('dialog')).toHaveTextContent('Message 2');
  fireEvent.click(second);
  expect(screen.queryByRole('dialog')).toBeNull();
  // Three clicks give two click events, because the third only closes the pinned card. The count
  // of 4 matches the citations passed in, not the two markers in the text.
  expect(track.mock.calls).toEqual([
    ['smart_summary_reference_hovered', { ref_count: 4 }],
    ['smart_summary_reference_clicked', { ref_count: 4 }],
    ['smart_summary_reference_clicked', { ref_count: 4 }],
  ]);
});
