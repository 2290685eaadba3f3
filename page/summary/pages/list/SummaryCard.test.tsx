/*
 * Checks that a double click on a card's Reject button sends the command once.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { taskOf } from '../../detail/testing/task';
import { SummaryCard } from './SummaryCard';

afterEach(resetApp);

it('takes a double click for one answer', () => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'a' });
  // Ann is signed in and Bo is the creator, so the card is drawn for a participant who did not
  // make the task.
  const task = taskOf({ creator_id: 'bo', participants: [{ user_id: 'ann' }, { user_id: 'bo' }] });
  const onCommand = vi.fn();
  render(<SummaryCard task={task} active={false} tabIndex={0} onOpen={vi.fn()} onCommand={onCommand} />);
  // A browser numbers the clicks of a double click in detail, 1 and then 2.
  for (const detail of [1, 2]) fireEvent.click(screen.getByRole('button', { name: 'Reject' }), { detail });
  expect(onCommand.mock.calls).toEqual([['reject', task]]);
});
