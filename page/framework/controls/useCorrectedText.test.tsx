/*
 * Checks that `useCorrectedText` corrects ordinary typing at once but leaves a composition
 * untouched until it ends.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { useCorrectedText } from './useCorrectedText';
import { VZInput } from './VZInput';

function LowerCase() {
  const [text, setText] = useState('');
  return <VZInput {...useCorrectedText(text, (typed) => setText(typed.toLowerCase()))} />;
}

it('corrects what an input method composes only once it is done', () => {
  render(<LowerCase />);
  const input = screen.getByRole('textbox');
  fireEvent.change(input, { target: { value: 'A' } });
  expect(input).toHaveValue('a');
  fireEvent.compositionStart(input);
  // During the composition `aB` is only held for display. Its end passes the field's text to
  // `onChange`, which stores `ab`.
  fireEvent.change(input, { target: { value: 'aB' } });
  expect(input).toHaveValue('aB');
  fireEvent.compositionEnd(input);
  expect(input).toHaveValue('ab');
});
