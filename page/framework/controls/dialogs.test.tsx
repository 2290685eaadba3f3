/*
 * Exercises modals, questions asked by `vzConfirm` and toasts through the page they render, mostly
 * by role, accessible name and focus. The small components at the top supply state that a test
 * needs to open and close layers, while the helpers send Escape to whatever has the focus and
 * click the mask. Many checks depend on order: which layer takes a key first, where the focus
 * lands afterwards, and which toast goes before another. Time is controlled by fake timers, a
 * mocked event timestamp or promises that the test settles itself.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useRef, useState } from 'react';
import { describe, expect, it, vi } from 'vitest';
import { bus } from '../app/bus';
import { rightPane, wholePage } from '../leaving/places';
import { PlaceContext } from '../leaving/useUnfinishedWork';
import { MenuItem } from './Menu';
import { MenuButton } from './MenuButton';
import { NavFlyout } from './NavFlyout';
import { toast } from './toast';
import { toastStack } from './toastStack';
import { VZInput } from './VZInput';
import { VZModal, type VZModalProps } from './VZModal';
import { vzConfirm } from './vzConfirm';

/**
 * `getByRole` throws unless exactly one button matches, so each lookup also checks that the name
 * is unique at that moment.
 */
const button = (name: string) => screen.getByRole('button', { name });
/**
 * Dispatched on the focused element so that it bubbles through the layers around it, as a real key
 * press would.
 */
const pressEscape = (init = {}) =>
  fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Escape', ...init });
const clickMask = () => fireEvent.click(document.querySelector('.vz-modal-mask') as Element);

/**
 * Two layers for Escape to close: a menu inside a modal. The disabled item stands between the
 * others, so the arrow keys have something to skip.
 */
function Rename() {
  const [visible, setVisible] = useState(false);
  const [menuOpen, setMenuOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <>
      <button type="button" onClick={() => setVisible(true)}>
        Open
      </button>
      <VZModal visible={visible} title="Rename" onCancel={() => setVisible(false)}>
        <VZInput autoFocus aria-label="Name" />
        <button type="button" ref={trigger} onClick={() => setMenuOpen(true)}>
          More
        </button>
        <NavFlyout open={menuOpen} onOpenChange={setMenuOpen} triggerRef={trigger} role="menu">
          <MenuItem>First</MenuItem>
          <MenuItem disabled>Locked</MenuItem>
          <MenuItem>Last</MenuItem>
        </NavFlyout>
      </VZModal>
    </>
  );
}

/** It asks before it closes. */
function Form() {
  const [visible, setVisible] = useState(false);
  // Cancelling the form only asks. `visible` changes in `onOk`, so the form stays open if the
  // question is cancelled.
  const ask = () => void vzConfirm({ title: 'Leave?', onOk: () => setVisible(false) });
  return (
    <>
      <button type="button" onClick={() => setVisible(true)}>
        Open
      </button>
      <VZModal visible={visible} title="Form" onCancel={ask}>
        <VZInput autoFocus aria-label="Name" />
      </VZModal>
    </>
  );
}

describe('VZModal', () => {
  it('hands the focus inwards and back, and Escape closes one layer at a time', async () => {
    // Strict mode runs effects, their cleanup and the effects again on mount in development, so
    // the focus handling must survive that repetition.
    render(<Rename />, { reactStrictMode: true });
    await userEvent.click(button('Open'));
    const dialog = screen.getByRole('dialog', { name: 'Rename' });
    expect(screen.getByLabelText('Name')).toHaveFocus();

    await userEvent.click(button('More'));
    expect(within(dialog).getByRole('menu')).toHaveFocus();
    // The menu itself has the focus first. ArrowDown enters at First, the next one passes over
    // Locked to Last, Tab wraps round to First, and ArrowUp wraps back to Last.
    for (const [key, name] of [
      ['ArrowDown', 'First'],
      ['ArrowDown', 'Last'],
      ['Tab', 'First'],
      ['ArrowUp', 'Last'],
    ]) {
      await userEvent.keyboard(`{${key}}`);
      expect(screen.getByRole('menuitem', { name })).toHaveFocus();
    }

    pressEscape();
    expect(screen.queryByRole('menu')).toBeNull();
    expect(button('More')).toHaveFocus();
    // An Escape during a composition belongs to the input method, so the dialog must ignore it.
    pressEscape({ isComposing: true });
    expect(dialog).toBeInTheDocument();
    pressEscape();
    expect(dialog).not.toBeInTheDocument();
    expect(button('Open')).toHaveFocus();
  });

  // The mask and Escape count one each: 2 by default, 1 when the mask is off, 0 when both are.
  // `onCancel` leaves `visible` alone, so the modal is still there for the second attempt.
  it.each([
    [{}, 2],
    [{ maskClosable: false }, 1],
    [{ maskClosable: false, closeOnEsc: false }, 0],
  ])('with the options %o, the mask and Escape cancel %i times', (options, times) => {
    const onCancel = vi.fn();
    render(
      <VZModal visible options={options} onCancel={onCancel}>
        Body
      </VZModal>,
    );
    // A click inside the dialog must not pass for one on the mask, or each count would be one too
    // high.
    fireEvent.click(screen.getByText('Body'));
    clickMask();
    pressEscape();
    expect(onCancel).toHaveBeenCalledTimes(times);
  });

  it('makes way for a chat that is shown under it, unless it belongs to the whole window', () => {
    const closed = vi.fn();
    // Both modals stand at once, so a single event has to tell them apart by their place.
    for (const place of [rightPane, wholePage]) {
      const name = place === rightPane ? 'a profile' : 'the settings';
      render(
        <PlaceContext value={place}>
          <VZModal visible onCancel={() => closed(name)} />
        </PlaceContext>,
      );
    }
    act(() => bus.emit('vz:conversation-shown'));
    expect(closed.mock.calls).toEqual([['a profile']]);
  });

  // `CancelSave` is the text of two adjacent buttons. A given `footer` wins over the config, even
  // when it is null, and a config without `onOk` draws no footer, hence undefined.
  it.each<[VZModalProps, string | undefined]>([
    [{ footerConfig: { onOk() {}, okText: 'Save' } }, 'CancelSave'],
    [{ footerConfig: { onOk() {} }, footer: 'Own' }, 'Own'],
    [{ footerConfig: { onOk() {} }, footer: null }, undefined],
    [{ footerConfig: { okText: 'Save' } }, undefined],
  ])('resolves the footer of %o', (props, text) => {
    render(<VZModal visible {...props} />);
    expect(document.querySelector('.vz-modal-footer')?.textContent).toBe(text);
  });
});

describe('vzConfirm', () => {
  it('cannot be left while its action runs, stays after a failure and closes after a success', async () => {
    let settle = { resolve: () => {}, reject: () => {} };
    const onOk = () =>
      new Promise<void>((resolve, reject) => {
        // Each run of `onOk` replaces the pair, so after the retry `settle` ends the second
        // promise and not the rejected one.
        settle = { resolve, reject };
      });
    const onCancel = vi.fn();
    act(() => void vzConfirm({ title: 'Delete?', okType: 'danger', onOk, onCancel }));
    // A dangerous question starts on Cancel, whereas a plain one starts on OK, as a test below
    // shows.
    expect(button('Cancel')).toHaveFocus();

    fireEvent.click(button('OK'));
    expect(button('OK')).toHaveAttribute('aria-busy', 'true');
    expect(button('Cancel')).toBeDisabled();
    pressEscape();
    clickMask();
    expect(onCancel).not.toHaveBeenCalled();

    await act(async () => settle.reject());
    expect(button('Cancel')).toBeEnabled();
    fireEvent.click(button('OK'));
    await act(async () => settle.resolve());
    expect(screen.queryByRole('dialog')).toBeNull();
  });

  it('is not answered by somebody who was writing when it opened and types on', async () => {
    // With the clock fixed at 1000, every key seems to come at the moment of opening. The spaces
    // and Enter would otherwise press the focused Cancel; at 2000 a single space does.
    const now = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1000);
    const onCancel = vi.fn();
    act(() => void vzConfirm({ title: 'Leave?', startsOnCancel: true, onCancel }));
    await userEvent.keyboard('hi there, no{Enter}');
    expect(onCancel).not.toHaveBeenCalled();
    now.mockReturnValue(2000);
    await userEvent.keyboard(' ');
    expect(onCancel).toHaveBeenCalledOnce();
  });

  it('gives the focus back to the button of the menu that it was opened from', async () => {
    render(
      <MenuButton icon={<i />} label="New">
        <MenuItem onClick={() => vzConfirm({ title: 'Delete?' })}>Delete</MenuItem>
      </MenuButton>,
    );
    await userEvent.click(button('New'));
    await userEvent.click(screen.getByRole('menuitem'));
    expect(button('OK')).toHaveFocus();
    pressEscape();
    expect(button('New')).toHaveFocus();
  });

  it('gives it back to what opened the form that closes with it', async () => {
    render(<Form />);
    await userEvent.click(button('Open'));
    pressEscape();
    await userEvent.click(within(screen.getByRole('dialog', { name: 'Leave?' })).getByRole('button', { name: 'OK' }));
    await waitFor(() => expect(button('Open')).toHaveFocus());
  });

  it('takes Escape before the modal beneath it, and cannot be revived by its handle', async () => {
    const [onModalCancel, onCancel] = [vi.fn(), vi.fn()];
    render(<VZModal visible title="Members" onCancel={onModalCancel} />);
    // The async form of `act` passes on what its callback returns, which is how the test gets the
    // handle.
    const handle = await act(async () => vzConfirm({ content: 'Remove?', onCancel }));
    act(() => handle.update({ okText: 'Remove' }));
    expect(button('Remove')).toHaveFocus();

    pressEscape();
    // The question is closed by now, so this update must draw nothing; a second dialog would make
    // the next lookup throw.
    act(() => handle.update({ okText: 'Again' }));
    expect(screen.getByRole('dialog')).toHaveAccessibleName('Members');
    expect(onCancel).toHaveBeenCalledOnce();
    expect(onModalCancel).not.toHaveBeenCalled();
  });
});

describe('toast', () => {
  const shownTexts = () => [...document.querySelectorAll('.vz-toast__text')].map((text) => text.textContent);
  const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));

  it('stays as long as its kind asks, and while the pointer is on it', async () => {
    vi.useFakeTimers();
    act(() => {
      // An error normally stays until closed, as `failure` does below; an explicit duration
      // overrides that. At 3 seconds this one is gone, while `plain` lasts until the fourth.
      toastStack.show('error', 'brief', { duration: 2.5 });
      toast.success('plain');
      toast.info('action', { action: { label: 'Open', onClick() {} } });
      toast.warning('held');
      toastStack.show('error', 'failure');
    });
    fireEvent.pointerMove(screen.getByText('held'));
    await pass(3);
    expect(shownTexts()).toEqual(['plain', 'action', 'held', 'failure']);
    await pass(1);
    expect(shownTexts()).toEqual(['action', 'held', 'failure']);
    await pass(60);
    expect(shownTexts()).toEqual(['held', 'failure']);
    // Errors have the role `alert`, so `held` is the one status left. Once the pointer leaves, its
    // time runs out too.
    fireEvent.pointerLeave(screen.getByRole('status'));
    await pass(4);
    expect(shownTexts()).toEqual(['failure']);
  });

  it('never piles up', () => {
    act(() => {
      // The letters a to e fill the five places and f pushes out a. The second f removes its twin
      // first, leaving four, so b keeps its place.
      for (const text of 'abcdeff') toastStack.show('error', text);
    });
    expect(shownTexts()).toEqual([...'bcdef']);
  });

  it('follows the topmost dialog, outside which it would be inert', async () => {
    const onClick = vi.fn();
    act(() => void toastStack.show('error', 'Not saved', { action: { label: 'Retry', onClick } }));
    const { unmount } = render(<VZModal visible title="Note" />);
    expect(screen.getByRole('dialog')).toContainElement(screen.getByRole('alert'));
    // The toast has to move out of the dialog before that goes, or Retry would vanish with it.
    unmount();

    fireEvent.click(button('Retry'));
    expect(onClick).toHaveBeenCalledOnce();
    await waitFor(() => expect(shownTexts()).toEqual([]));
  });
});
