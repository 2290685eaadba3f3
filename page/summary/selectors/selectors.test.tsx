/*
 * Runs the selectors as a user would, through their roles, labels and date fields. The dialogs for
 * chats and documents get stubbed replies, while the time and source selectors work on the props
 * alone. The checks look at what reaches the callbacks and at what is on the screen meanwhile,
 * such as alerts and disabled buttons.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { loadTexts } from '../create/testing/loadTexts';
import type { ChatCandidate } from '../service/records';
import { envelope, stubSummary } from '../service/testing/stubSummary';
import { ChatSelectorModal } from './ChatSelectorModal';
import { DocumentSelectorModal } from './documents/DocumentSelectorModal';
import { SourceSelector } from './SourceSelector';
import { TimeRangePicker } from './TimeRangePicker';
import { TimeRangeSelector } from './TimeRangeSelector';

// The tests find buttons by their English labels, such as "OK", so the texts have to be loaded
// before anything is drawn.
beforeEach(loadTexts);
afterEach(resetApp);

const chat = (name: string): ChatCandidate => ({ chat_id: name, chat_type: 'group', name });
/**
 * This waits for the row to appear, so it can be called right after drawing, before the reply has
 * arrived.
 */
const box = (name: string) => screen.findByRole('checkbox', { name });

/**
 * Fills one of the date fields, where index 0 is the first day and 1 the last. An `input` event
 * with another date comes first, so a component that listened to it would report October 3 and
 * fail the checks.
 */
const pickerIn = (container: HTMLElement) => (index: number, day: string) => {
  const input = container.querySelectorAll<HTMLInputElement>('input[type=date]')[index];
  if (!input) return;
  // What the calendar only passes isn’t chosen.
  fireEvent.input(input, { target: { value: '2026-10-03' } });
  fireEvent.change(input, { target: { value: day } });
};

// The limit is 2. `Gone` is chosen but not on offer, and together with `Design` it fills the
// limit, so the first click on `Launch` does nothing. Removing `Gone` leaves one choice and makes
// room for `Launch`.
it('at the limit only chosen chats can be changed, and one that is not on offer counts', async () => {
  stubSummary(() => envelope([chat('Design'), chat('Launch')]));
  const onConfirm = vi.fn();
  render(
    <ChatSelectorModal
      visible
      groupOnly
      maxSelect={2}
      selected={[chat('Gone')]}
      onConfirm={onConfirm}
      onCancel={vi.fn()}
    />,
  );
  await userEvent.click(await box('Design'));
  await userEvent.click(await box('Launch'));
  // A full list marks the row with `aria-disabled`.
  expect((await box('Launch')).getAttribute('aria-disabled')).toBe('true');
  await userEvent.click(screen.getByRole('button', { name: 'Remove Gone' }));
  await userEvent.click(await box('Launch'));
  await userEvent.click(screen.getByRole('button', { name: 'OK' }));
  // The result is in the order of choosing, and the removed chat is gone from it.
  expect(onConfirm).toHaveBeenCalledWith([chat('Design'), chat('Launch')]);
  // With groups only, there are no kinds to switch between and so no tabs.
  expect(screen.queryByRole('tablist')).toBeNull();
});

// What counts is whether the choice differs from the one at the start, not whether something was
// clicked. The first press closes, the second is held back by the ticked chat, and the third
// closes again because unticking has restored the empty choice.
it('a press beside the dialog closes it, but doesn’t cost a choice', async () => {
  stubSummary(() => envelope([chat('Design')]));
  const onCancel = vi.fn();
  render(<ChatSelectorModal visible groupOnly selected={[]} onConfirm={vi.fn()} onCancel={onCancel} />);
  const pressBeside = () => fireEvent.click(document.querySelector('.vz-modal-mask') as Element);
  pressBeside();
  await userEvent.click(await box('Design'));
  pressBeside();
  // Still one call, the one from before the tick.
  expect(onCancel).toHaveBeenCalledOnce();
  fireEvent.click(await box('Design'));
  pressBeside();
  expect(onCancel).toHaveBeenCalledTimes(2);
});

// The first request is answered at once, the second only when the test says so. That leaves a
// stretch in which the new words are typed but the old rows still stand.
it('found documents stay until the next answer, and can be ticked meanwhile', async () => {
  const document = (title: string) => ({ items: [{ docId: title, title }] });
  const get = vi.spyOn(ZERuv.apiClient, 'get').mockResolvedValueOnce(document('Plan'));
  render(<DocumentSelectorModal visible selected={[]} onConfirm={vi.fn()} onCancel={vi.fn()} />);
  await box('Plan');
  // The function given to a promise runs immediately, so `answer` already is the real resolver
  // when the second request is made. The empty function only gives the variable a type and a first
  // value.
  let answer = (_: object) => {};
  get.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'Notes' } });
  // `fireEvent` acts at once, so the tick comes before the second request, which the pager holds
  // back for a short quiet time.
  fireEvent.click(screen.getByRole('checkbox', { name: 'Plan' }));
  expect(screen.getByRole('checkbox', { name: 'Plan' }).getAttribute('aria-checked')).toBe('true');
  // The wait spans that quiet time. Answering is only of use once the request is out.
  await waitFor(() => expect(get).toHaveBeenCalledTimes(2));
  answer(document('Notes'));
  await box('Notes');
  expect(screen.queryByRole('checkbox', { name: 'Plan' })).toBeNull();
});

// Both people are chosen at first, but the loaded list has only `bo`. Confirming while it loads
// would judge the choice against an empty list, so OK stays disabled until then.
it('members that the caller loads can be confirmed once they are there, and strangers are dropped', async () => {
  const onConfirmMembers = vi.fn();
  const [ann, bo] = [
    { uid: 'ann', name: 'Ann' },
    { uid: 'bo', name: 'Bo' },
  ];
  // Drawing the same element with other props keeps the dialog's state, as when a caller's request
  // comes back while the dialog is open.
  const draw = (state: { memberCandidates: (typeof ann)[]; memberLoading?: boolean }) => (
    <ChatSelectorModal
      mode="members"
      visible
      selectedMembers={[ann, bo]}
      onConfirmMembers={onConfirmMembers}
      onCancel={vi.fn()}
      {...state}
    />
  );
  const { rerender } = render(draw({ memberCandidates: [], memberLoading: true }));
  const ok = screen.getByRole<HTMLButtonElement>('button', { name: 'OK' });
  expect(ok.disabled).toBe(true);
  rerender(draw({ memberCandidates: [bo] }));
  await waitFor(() => expect(ok.disabled).toBe(false));
  await userEvent.click(ok);
  // `ann` was chosen but isn't among the loaded members, so she is left out of the result.
  expect(onConfirmMembers).toHaveBeenCalledWith([bo]);
});

// October 2026 has 31 days in Berlin but lasts an hour longer than 31 times 24 hours. Counting by
// elapsed time would refuse it or need some slack, while counting by calendar days accepts it and
// still refuses 32.
it('a range is counted in calendar days, and an invalid one takes the older one back', () => {
  // The expected moments are local midnights, so they hold only in a fixed time zone.
  vi.stubEnv('TZ', 'Europe/Berlin');
  const onChange = vi.fn();
  const { container } = render(<TimeRangePicker value={undefined} onChange={onChange} />);
  const show = pickerIn(container);
  const pick = (index: number, day: string) => {
    show(index, day);
    // This is undefined after a call with undefined, but also when there was no call yet.
    return onChange.mock.lastCall?.[0];
  };
  // The clocks go back on the 25th.
  expect(pick(0, '2026-10-01')).toBeUndefined();
  // The first day starts at midnight in summer time, two hours ahead of UTC, and the last one ends
  // in winter time, one hour ahead. Hence 22:00 on one side and 22:59:59.999 on the other.
  expect(pick(1, '2026-10-31')).toEqual({
    start: new Date('2026-09-30T22:00:00Z'),
    end: new Date('2026-10-31T22:59:59.999Z'),
  });
  // The call before gave a range, so undefined now means that a further call has taken it back.
  // October 1 to November 1 are 32 days.
  expect(pick(1, '2026-11-01')).toBeUndefined();
  expect(screen.getByRole('alert').textContent).toBe('Time range cannot exceed 31 days');
  expect(pick(1, '2026-09-30')).toBeUndefined();
  expect(screen.getByRole('alert').textContent).toBe('End time must be later than start time');
  // The same day in both fields is a valid range of one day.
  expect(pick(1, '2026-10-01')).toBeDefined();
});

// The given value covers October 1 to 4. A new first day must not be joined with the old last day
// and reported as October 2 to 4, so nothing is reported until a last day is picked as well.
it('another first day begins a new range, which counts once it has a last day', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const labels = {
    ...{ last7Days: '7', last15Days: '15', last30Days: '30', custom: 'Custom', clear: 'Clear' },
    ...{ startPlaceholder: 'First', endPlaceholder: 'Last', customRangeAriaLabel: 'Days', longRangeWarning: 'Long' },
    invalidOrder: 'Order',
    // It is given the limit, 10 here, and not the number of days that were picked.
    maxDaysExceeded: (days: number) => `At most ${days}`,
    formatCustomRange: (first: Date, last: Date) => `${first.getDate()}-${last.getDate()}`,
  };
  const onChange = vi.fn();
  const value = {
    start: '2026-09-30T22:00:00Z',
    end: '2026-10-04T21:59:59.999Z',
    label: '1-4',
    source: 'picker',
  } as const;
  // A fixed present keeps the outcome independent of the day on which the test runs.
  const now = new Date('2026-10-20T12:00:00Z');
  const { container } = render(
    <TimeRangeSelector value={value} onChange={onChange} labels={labels} maxDays={10} now={now} />,
  );
  const pick = pickerIn(container);
  expect(screen.getByRole('button', { name: 'Custom', pressed: true })).toBeTruthy();
  // A preset longer than `maxDays` can't be chosen: 15 days against a limit of 10.
  expect(screen.getByRole<HTMLButtonElement>('button', { name: '15' }).disabled).toBe(true);
  pick(0, '2026-10-02');
  expect(onChange).not.toHaveBeenCalled();
  // October 2 to 12 are 11 days with both ends counted, one too many.
  pick(1, '2026-10-12');
  expect(screen.getByRole('alert').textContent).toBe('At most 10');
  // October 2 to 11 are exactly 10 days. This is the only report, so neither the new first day nor
  // the refused range has reached the caller.
  pick(1, '2026-10-11');
  expect(onChange).toHaveBeenCalledExactlyOnceWith({
    start: '2026-10-01T22:00:00.000Z',
    end: '2026-10-11T21:59:59.999Z',
    label: '2-11',
    source: 'picker',
  });
});

// A source is the same only if both its kind and its id match. The id 123 is refused as the kind
// that it already has, then accepted as a thread.
it('a source is added once for each kind, with its id for a name', async () => {
  const onChange = vi.fn();
  const value = [{ source_type: 1, source_id: '123', source_name: 'Launch' }] as const;
  render(<SourceSelector value={value} onChange={onChange} />);
  await userEvent.click(screen.getByRole('button', { name: 'Add source' }));
  // The blanks around the id must be trimmed, or it would differ from the one already there and be
  // added.
  await userEvent.type(screen.getByPlaceholderText('Source ID'), ' 123 {Enter}');
  expect(onChange).not.toHaveBeenCalled();
  // The refused id is still in the field, so a change of kind is enough to add it.
  await userEvent.selectOptions(screen.getByRole('combobox'), 'Thread');
  await userEvent.click(screen.getByRole('button', { name: 'Add' }));
  expect(onChange).toHaveBeenCalledWith([...value, { source_type: 2, source_id: '123', source_name: '123' }]);
});
