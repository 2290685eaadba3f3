/*
 * Clicks the remove and add buttons that are rendered and compares what their handlers recorded.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { SmallTableEdit } from './SmallTableEdit';

it('offers to remove only the items that allow it, and to add one', () => {
  const done: string[] = [];
  const item = (id: string, showAction: boolean) => ({
    id,
    name: id,
    icon: '',
    showAction,
    // Recording the id shows whose button was there: Ann has showAction false, so only Bo may
    // appear.
    onAction: () => done.push(id),
  });
  render(<SmallTableEdit items={[item('Ann', false), item('Bo', true)]} onAdd={() => done.push('new')} />);

  for (const button of screen.getAllByRole('button', { name: /^(Remove \w+|Add)$/ })) fireEvent.click(button);
  expect(done).toEqual(['Bo', 'new']);
});
