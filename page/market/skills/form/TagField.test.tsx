/*
 * Drives the rendered field with composition events and checks which text ends up as a tag: one
 * composition is ended by a click on an option, another by leaving the field.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { TagField } from './TagField';
import { TagFieldVM } from './TagFieldVM';

test('a click that ends a composition adds the tag it hits, or beside the list what was composed', async () => {
  vi.useFakeTimers();
  const vm = new TagFieldVM([], async () => ['tables', 'trail'].map((name) => ({ name })) as never);
  render(<TagField vm={vm} />);
  const field = screen.getByRole('combobox');

  function compose(text: string) {
    fireEvent.compositionStart(field);
    fireEvent.change(field, { target: { value: text } });
    fireEvent.compositionEnd(field);
  }

  fireEvent.change(field, { target: { value: 't' } });
  // 500 ms outlasts the 180 ms pause before a search, so the options are on screen before the
  // click.
  await act(() => vi.advanceTimersByTimeAsync(500));
  // Neither 'tables' nor 'trail' contains 'tuli', so handing the composed text to `vm.type` at
  // once would empty the list and leave no option to click.
  compose('tuli');
  fireEvent.click(screen.getByRole('option', { name: 'trail' }));
  expect(vm.tags).toEqual(['trail']);
  expect(field).toHaveValue('');

  compose('tu');
  fireEvent.blur(field);
  expect(vm.tags).toEqual(['trail', 'tu']);
});
