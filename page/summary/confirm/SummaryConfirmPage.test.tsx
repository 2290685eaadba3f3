/*
 * Renders the confirm page over a stubbed service and checks that the invitation and its confirm
 * button follow ann's own status, not the task's.
 */
import { render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { TEAM, taskOf } from '../detail/testing/task';
import { ParticipantStatus, TaskStatus } from '../service/records';
import { envelope, stubSummary } from '../service/testing/stubSummary';
import { SummaryConfirmPage } from './SummaryConfirmPage';

afterEach(() => resetApp());

// The last column is how many invitation texts, and how many confirm buttons, are expected.
it.each([
  ['offers nothing to whoever has answered', TaskStatus.WAITING_CONFIRM, ParticipantStatus.CONFIRMED, 0],
  ['takes an answer while the task already runs', TaskStatus.PROCESSING, ParticipantStatus.PENDING, 1],
])('%s', async (_, taskStatus, status, count) => {
  const participants = TEAM.map((person) => (person.user_id === 'ann' ? { ...person, status } : person));
  stubSummary(({ path }) =>
    envelope(path.endsWith('participants') ? { participants } : taskOf({ status: taskStatus, participants })),
  );
  render(<SummaryConfirmPage taskId={7} />);
  // This heading appears with or without an invitation, so a count of 0 after it means that
  // nothing is offered, not that loading is unfinished.
  await screen.findByText('Participant status:');
  const offered = [screen.queryAllByText(/^You are invited/), screen.queryAllByRole('button', { name: /^Confirm/ })];
  expect(offered.map(({ length }) => length)).toEqual([count, count]);
});
