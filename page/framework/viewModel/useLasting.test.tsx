/*
 * Checks that the wait of `useLasting` starts over after an off state that the model has already
 * left again by the time the view's effects have run.
 */
import { act, render } from '@testing-library/react';
import { useEffect, useReducer } from 'react';
import { expect, it, vi } from 'vitest';
import { useLasting } from './useLasting';

const model = { isOn: true, notify() {} };

function View() {
  const [, notice] = useReducer((count) => count + 1, 0);
  model.notify = () => act(notice);
  const lasts = useLasting(model.isOn);
  useEffect(() => {
    // Runs after every drawing and notifies nobody, so the view sees the model on again only at
    // the second `notify()`, which starts a fresh wait of 1000 ms.
    model.isOn = true;
  });
  return lasts && 'lasts';
}

it('begins anew also where its model was on again before the view heard of it', () => {
  vi.useFakeTimers();
  const { container } = render(<View />);
  model.isOn = false;
  model.notify();
  model.notify();
  act(() => void vi.advanceTimersByTime(1000));
  expect(container).toHaveTextContent('lasts');
});
