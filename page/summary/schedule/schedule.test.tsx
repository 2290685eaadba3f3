/*
 * Drives the two schedule forms through their visible labels and buttons and checks what reaches
 * the callbacks. Most tests open the dialog with `openDialog`, whose callbacks are mocks:
 * `onCancel` is recorded, but the dialog stays mounted, so a test can go on after closing it.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { rightPane } from '@/framework/leaving/places';
import type { ScheduleItem } from '../service/records';
import { ScheduleConfigModal } from './ScheduleConfigModal';
import { ScheduleForm } from './ScheduleForm';

const legacy = {
  unit: 'day',
  every: 1,
  time: '09:15',
  legacyCron: '15 9 * * 1-5',
  generationInstruction: 'Short',
} as const;

/**
 * `save` returns the config of the latest `onConfirm` call. It is undefined only as long as none
 * was accepted, so refused values have to be tried before accepted ones.
 */
function openDialog(value = {}) {
  const [onConfirm, onCancel] = [vi.fn(), vi.fn()];
  const { rerender } = render(
    <ScheduleConfigModal taskId={1} visible value={value} onConfirm={onConfirm} onCancel={onCancel} />,
  );
  const choose = (name: string, value: string) => fireEvent.change(screen.getByLabelText(name), { target: { value } });
  const save = () => {
    fireEvent.click(screen.getByRole('button', { name: 'Save' }));
    return onConfirm.mock.lastCall?.[0];
  };
  return { rerender, choose, save, onConfirm, onCancel };
}

it('keeps an older rule until its days are changed', () => {
  const { choose, save } = openDialog(legacy);
  expect(screen.getByText(/legacy custom cron/)).toBeInTheDocument();
  expect(save()).toEqual(legacy);
  // The time isn't part of the days, so the older rule survives this change but not the next one.
  choose('Time', '10:00');
  expect(save()).toMatchObject({ time: '10:00', legacyCron: '15 9 * * 1-5' });
  choose('Frequency', 'week');
  choose('Day of week', '3');
  expect(screen.queryByText(/legacy custom cron/)).toBeNull();
  expect(save()).toMatchObject({ unit: 'week', dayOfWeek: 3, legacyCron: undefined, generationInstruction: 'Short' });
});

it('takes an empty count for 1 and refuses 0 and one that is too large', () => {
  const { choose, save, onConfirm } = openDialog();
  expect(screen.getByRole('option', { name: 'week' })).toBeInTheDocument();
  choose('Every', '0');
  expect(save()).toBeUndefined();
  // 522 weeks are 3654 days, just over the limit of 3650, while 521 weeks would be 3647.
  choose('Every', '522');
  expect(save()).toBeUndefined();
  expect(screen.getByText('Interval too large; cannot exceed 3650 days')).toBeInTheDocument();
  choose('Every', '');
  expect(save()).toMatchObject({ every: 1, unit: 'week', time: '09:00' });
  // One call in all proves that neither refused count got through.
  expect(onConfirm).toHaveBeenCalledOnce();
});

it('a press beside the dialog closes it, but doesn’t cost a change', () => {
  const { choose, onCancel } = openDialog();
  const pressBeside = () => fireEvent.click(document.querySelector('.vz-modal-mask') as Element);
  pressBeside();
  choose('Every', '3');
  pressBeside();
  expect(onCancel).toHaveBeenCalledOnce();
  // Back at the initial count, nothing is unfinished any more, so the next press closes again.
  choose('Every', '1');
  pressBeside();
  expect(onCancel).toHaveBeenCalledTimes(2);
});

it('whoever leaves while a schedule is being saved is asked, since that may fail, but it doesn’t come back', async () => {
  const { rerender, choose } = openDialog();
  choose('Every', '3');
  // The same component is rendered again, so the count of 3 stays in its state while `saving`
  // turns on.
  rerender(<ScheduleConfigModal taskId={1} visible saving onConfirm={vi.fn()} onCancel={vi.fn()} />);
  const leave = vi.fn();
  rightPane.leave(leave);
  expect(leave).not.toHaveBeenCalled();
  await rightPane.end();
  cleanup();
  // A new opening starts with the default count, not with the 3 from before.
  expect(openDialog().save()).toMatchObject({ every: 1 });
});

it('a schedule whose fields are all as they were isn’t unfinished', () => {
  const onCancel = vi.fn();
  const source = { source_type: 1, source_id: 'launch', source_name: 'Launch' } as const;
  // The mode and the time range are missing on purpose of brevity only in the record; the form
  // fills in its defaults for both.
  const schedule = { schedule_id: 3, title: 'Weekly', interval_days: 7, run_time: '09:00', sources: [source] };
  render(<ScheduleForm schedule={schedule as ScheduleItem} saving={false} onSubmit={vi.fn()} onCancel={onCancel} />);
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
  press('Remove Launch');
  press('Cancel');
  expect(onCancel).not.toHaveBeenCalled();
  press('Add source');
  // Only the ID is entered this time, and the form still counts as unchanged.
  fireEvent.change(screen.getByPlaceholderText('Source ID'), { target: { value: 'launch' } });
  press('Add');
  press('Cancel');
  expect(onCancel).toHaveBeenCalledOnce();
});
