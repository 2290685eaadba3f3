/*
 * Checks, with two menus that share one right pane, that the late emptying by a menu that is left
 * spares the page another menu has put there meanwhile.
 */
import { act, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { ZERuv } from '../app/ZERuv';
import { resetApp } from '../testing/testApp';
import { VZViewQueue } from '../viewQueue/VZViewQueue';
import { ViewStack } from '../viewQueue/viewStack';
import { MenuPane } from './MenuPane';

afterEach(() => resetApp());

test('a menu that is left empties the right pane only of its own page', async () => {
  const stack = new ViewStack();
  ZERuv.routeRight.bind(stack);
  render(<VZViewQueue stack={stack} />);
  const [mail, summaries] = [new MenuPane(), new MenuPane()];

  act(() => mail.put('Inbox'));
  mail.keepInStep(false, () => {});
  act(() => summaries.put('New summary'));
  expect([mail.isFilled, summaries.isFilled]).toEqual([false, true]);
  // keepInStep empties from a timeout; without waiting for a later one, the last line would pass
  // before that had run.
  await act(() => new Promise((resolve) => setTimeout(resolve)));
  screen.getByText('New summary');
});
