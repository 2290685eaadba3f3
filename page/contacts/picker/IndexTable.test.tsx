/*
 * Mounts the table without `canSelect` and with one locked row, then drives it by mouse and by
 * arrow keys.
 */
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { IndexTable } from './IndexTable';

afterEach(() => resetApp());

it('with single choice a row reports itself alone, and the keyboard gets past one that can’t be chosen', async () => {
  const items = ['Ann', 'Bo', 'Cy'].map((name) => ({ id: name, name }));
  const onSelect = vi.fn();
  render(<IndexTable items={items} disableSelectList={['Bo']} onSelect={onSelect} />);

  expect(screen.getByRole('searchbox')).toHaveFocus();
  await userEvent.click(screen.getByRole('button', { name: 'Ann' }));
  await userEvent.keyboard('{ArrowDown}{Enter}{ArrowDown}{Enter}');
  // Enter on Bo adds no call, so only Ann and Cy remain. Rows carry copies of the items, hence the
  // comparison by value.
  expect(onSelect.mock.calls).toEqual([[[items[0]]], [[items[2]]]]);
  expect(screen.queryByRole('checkbox')).toBeNull();
});
