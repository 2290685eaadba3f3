/*
 * Tests the question about unfinished work through the real controls: a dialog, a confirmation and
 * a stack of pages. The field within holds what is typed in the place around it, and whoever
 * closes that place has to ask first. Each test types, tries to close, and checks that the close
 * handler runs only after 'Leave anyway'.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { InputEdit } from '../controls/InputEdit';
import { VZModal } from '../controls/VZModal';
import { vzConfirm } from '../controls/vzConfirm';
import { RoutePage } from '../viewQueue/RoutePage';
import type { RouteContext } from '../viewQueue/routeContext';
import './askToLeave';
import './guardPageEnd';

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } });

it('asks about what is typed in a dialog, whose view needs no guard of its own', async () => {
  const onClose = vi.fn();
  render(
    <VZModal visible title="Notes" onCancel={onClose}>
      <InputEdit defaultValue="Old" />
    </VZModal>,
  );
  type('New');
  press('Close');
  await screen.findByText('Leave unfinished work?');
  expect(onClose).not.toHaveBeenCalled();
  press('Leave anyway');
  expect(onClose).toHaveBeenCalledOnce();
});

it('asks before Escape drops what is typed in a question, but not while that is being saved', async () => {
  let fail = () => {};
  // Stays pending until `fail` is called, so the test decides how long the save lasts.
  const saving = new Promise((_, reject) => {
    fail = () => reject(new Error('offline'));
  });
  const onCancel = vi.fn();
  vzConfirm({ title: 'Rename', content: <InputEdit defaultValue="Old" />, onOk: () => saving, onCancel });
  await screen.findByRole('textbox');
  type('New');
  press('OK');
  const pressEscape = () => fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Escape' });
  pressEscape();
  fail();
  // 'Cancel' can be pressed again once the failed save is over. Only then does the missing
  // question prove that the earlier Escape was ignored, and not merely answered late.
  await waitFor(() => expect(screen.getByRole('button', { name: 'Cancel' })).toHaveProperty('disabled', false));
  expect(screen.queryByText('Leave unfinished work?')).toBeNull();

  // The same key now asks, because the text is unfinished again after the failure.
  pressEscape();
  await screen.findByText('Leave unfinished work?');
  expect(onCancel).not.toHaveBeenCalled();
  press('Leave anyway');
  expect(onCancel).toHaveBeenCalledOnce();
});

it('asks only about the page that “Back” takes away', async () => {
  let route: RouteContext | undefined;
  const onClose = vi.fn();
  // Hands the context out of the drawing, so that the test can push a page as a view inside would.
  const root = (context: RouteContext) => {
    route = context;
    return <InputEdit />;
  };
  render(<RoutePage onClose={onClose} render={root} />);
  type('On the first page');
  route?.push(<p>Another page</p>, { title: 'Another' });
  await screen.findByText('Another page');
  press('Back');
  // The pushed page is gone without a question: nothing was begun in it, and the text belongs to
  // the page beneath.
  expect(route?.topConfig()).toBeUndefined();

  // Closing takes away the first page too, so its text, still held after the push and 'Back', is
  // asked about now.
  press('Close');
  await screen.findByText('Leave unfinished work?');
  expect(onClose).not.toHaveBeenCalled();
});
