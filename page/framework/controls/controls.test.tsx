/*
 * Draws the small controls of the page one at a time, drives them as a user, an input method or a
 * clock would, and then reads the document or the calls their owner received. Fields stand in
 * small owners that hold the text, since much of what is tested is how a control and an owner that
 * changes or clears the text get on. Cases that depend on time fake the clock and use fireEvent,
 * while those that go through userEvent leave the clock alone. The avatar cases share the picture
 * tags and the event bus of ZERuv, so they compare an address with the one read just before and
 * don't expect a fixed one.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { describe, expect, it, vi } from 'vitest';
import { ConnectStatus } from '@/imClient/connectManager';
import { Channel } from '@/imClient/records';
import { ZERuv } from '../app/ZERuv';
import { currentImRuntime } from '../im/currentImRuntime';
import { Row, SectionRecord } from '../registry/sectionManager';
import { Badge } from './Badge';
import { Checkbox } from './Checkbox';
import { ErrorBoundary } from './ErrorBoundary';
import { Field } from './Field';
import { IconButton } from './IconButton';
import { InputEdit } from './InputEdit';
import { ListItem, ListItemMuliteLine, ListItemSwitch, type ListItemSwitchContext } from './ListItem';
import { RelativeTime } from './RelativeTime';
import { Search } from './Search';
import { Sections } from './Sections';
import { defaultAvatarSVG, VZAvatar } from './VZAvatar';
import { VZButton } from './VZButton';
import { VZInput } from './VZInput';
import { VZTextArea } from './VZTextArea';

/**
 * Enter hands over the text from the owner's own state, not from the event. So onEnter gets the
 * right text only if the field has reported its latest change, and the owner has drawn again,
 * before onEnterPress is called.
 */
function OwnedSearch({ onSearch, onEnter }: { onSearch?(text: string): void; onEnter?(text: string): void }) {
  const [text, setText] = useState('');
  const search = (next: string) => {
    setText(next);
    onSearch?.(next);
  };
  return <Search placeholder="Find" value={text} onChange={search} onEnterPress={() => onEnter?.(text)} />;
}

/**
 * Applies the correction to the whole text at every change, so the value that comes back can be
 * shorter or longer than what was typed. It starts with "alts", which leaves letters on both sides
 * of a caret at 1.
 */
function CorrectedField({ correct }: { correct(text: string): string }) {
  const [text, setText] = useState('alts');
  return <VZInput value={text} onChange={(typed) => setText(correct(typed))} />;
}

describe('inputs', () => {
  it('takes name and error from its field, and leaves Enter to an input method that is composing', () => {
    const onEnterPress = vi.fn();
    render(
      <Field label="Phone" error="Too short">
        <VZInput onEnterPress={onEnterPress} />
      </Field>,
    );
    const input = screen.getByRole('textbox', { name: 'Phone', description: 'Too short' });
    expect(input).toBeInvalid();
    // An input method uses Enter to accept its suggestion. Browsers mark such a key by isComposing
    // or by the key code 229, and either mark alone has to be enough. Of the three presses, the
    // plain one counts.
    fireEvent.keyDown(input, { key: 'Enter', isComposing: true });
    fireEvent.keyDown(input, { key: 'Enter', keyCode: 229 });
    fireEvent.keyDown(input, { key: 'Enter' });
    expect(onEnterPress).toHaveBeenCalledOnce();
  });

  it.each([
    [false, 'abcd', '4 / 3'],
    [true, 'abc\nd', '5 / 3'],
  ])('InputEdit with allowWrap %s counts without cutting, and clears', async (allowWrap, text, count) => {
    // Typing starts from "ab". The Enter is dropped without allowWrap, which gives "abcd" with 4
    // characters, and is kept as a line break with it, which gives "abc\nd" with 5.
    const onChange = vi.fn();
    render(<InputEdit defaultValue="ab" maxCount={3} allowWrap={allowWrap} onChange={onChange} />);
    await userEvent.type(screen.getByRole('textbox'), 'c{Enter}d');
    // The second argument tells whether the limit is exceeded: 3 of 3 is still within it, 4 and 5
    // are not. The text is reported in full even then.
    expect(onChange).toHaveBeenNthCalledWith(1, 'abc', false);
    expect(onChange).toHaveBeenLastCalledWith(text, true);
    expect(screen.getByText(count)).toHaveClass('vz-inputedit__count--exceeded');

    await userEvent.click(screen.getByRole('button', { name: 'Clear' }));
    expect(onChange).toHaveBeenLastCalledWith('', false);
    expect(screen.getByRole('textbox')).toHaveFocus();
  });

  it('a search field is emptied by its cross, which leaves the focus in it', async () => {
    render(<OwnedSearch />);
    const field = screen.getByRole('searchbox', { name: 'Find' });
    await userEvent.type(field, 'map');
    await userEvent.click(screen.getByRole('button', { name: 'Clear' }));
    expect(field).toHaveValue('');
    expect(field).toHaveFocus();
    // The cross is the one button here, so an empty field must not draw it.
    expect(screen.queryByRole('button')).toBeNull();
  });

  it('a search field shows what an input method composes, and has it searched for a moment later', () => {
    vi.useFakeTimers();
    const onSearch = vi.fn();
    const onEnter = vi.fn();
    render(<OwnedSearch onSearch={onSearch} onEnter={onEnter} />);
    const field = screen.getByRole('searchbox', { name: 'Find' });
    // From here to the end of composing the field shows the raw letters, but the owner must not
    // hear of them, or it would search for "zhang'san".
    fireEvent.compositionStart(field);
    fireEvent.change(field, { target: { value: "zhang'san" } });
    expect(field).toHaveValue("zhang'san");
    fireEvent.compositionEnd(field, { target: { value: '张三' } });
    // Firefox reports the text only now.
    fireEvent.input(field);
    // The field has the final text at once, while the search waits for the timer.
    expect(field).toHaveValue('张三');
    expect(onSearch).not.toHaveBeenCalled();
    act(() => vi.advanceTimersByTime(50));
    // Comparing the whole list of calls proves that the end of composing and the input event after
    // it lead to one search together, not two.
    expect(onSearch.mock.calls).toEqual([['张三']]);

    // Enter comes before the 50 ms are over. The waiting text has to reach the owner first, or
    // onEnter would still be given "张三".
    fireEvent.compositionStart(field);
    fireEvent.change(field, { target: { value: '张三丰' } });
    fireEvent.compositionEnd(field);
    fireEvent.keyDown(field, { key: 'Enter' });
    expect(onEnter).toHaveBeenCalledWith('张三丰');
  });

  it('a search field that its owner has emptied stays empty, whatever was just composed', () => {
    vi.useFakeTimers();
    const onSearch = vi.fn();
    // This owner takes no notice of onChange and sets the value from outside, so the rerender
    // below can be nothing but its own decision.
    const search = (value: string) => <Search value={value} onChange={onSearch} />;
    const { rerender } = render(search('a'));
    const field = screen.getByRole('searchbox');
    fireEvent.compositionStart(field);
    fireEvent.change(field, { target: { value: 'abo' } });
    fireEvent.compositionEnd(field);
    // The search for "abo" is still waiting at this point. The new value has to cancel it, or the
    // timer would bring the old text back to an owner that has just cleared it.
    rerender(search(''));
    act(() => vi.advanceTimersByTime(50));
    expect(field).toHaveValue('');
    expect(onSearch).not.toHaveBeenCalled();
  });

  it.each([
    ['one line', VZInput],
    ['several lines', VZTextArea],
  ])('a field of %s keeps what an input method composes, whatever its owner makes of each step', (_name, Control) => {
    // The owner keeps two characters, so its value differs from the field's for as long as
    // something longer is being composed.
    function ShortText() {
      const [text, setText] = useState('');
      return <Control value={text} onChange={(typed) => setText(typed.slice(0, 2))} />;
    }
    render(<ShortText />);
    const field = screen.getByRole('textbox');
    fireEvent.change(field, { target: { value: 'abc' } });
    expect(field).toHaveValue('ab');
    // Writing the owner's "az" back into the field now would break off the composition, so
    // "azhong" has to stay whole. Before it began, "abc" was cut to "ab" at once.
    fireEvent.compositionStart(field);
    fireEvent.change(field, { target: { value: 'azhong' } });
    expect(field).toHaveValue('azhong');
    fireEvent.change(field, { target: { value: 'a中文' } });
    // Once composing has ended, the owner's cut applies again: "a中文" becomes "a中".
    fireEvent.compositionEnd(field);
    expect(field).toHaveValue('a中');
  });

  it.each([
    ['cuts', (text: string) => text.slice(0, 4), 'aXYl'],
    ['corrects', (text: string) => text.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`), 'a-x-ylts'],
  ])('a field that %s what is typed in its middle goes on there', async (_name, correct, result) => {
    render(<CorrectedField correct={correct} />);
    const field = screen.getByRole<HTMLInputElement>('textbox');
    // The Y shows where the caret went after the X. Cut to four, "aXlts" becomes "aXlt" and Y
    // follows X, giving "aXYl"; a caret thrown to the end would lose the Y. Corrected, "aXlts"
    // becomes "a-xlts", so the caret has to move on by two, to 3, for "a-x-ylts".
    await userEvent.type(field, 'XY', { initialSelectionStart: 1, initialSelectionEnd: 1 });
    expect(field.value).toBe(result);
  });

  it('a relative time moves on by itself', () => {
    vi.useFakeTimers();
    render(<RelativeTime value={Date.now()} />);
    expect(screen.getByRole('time')).toHaveTextContent('Just now');
    // Nothing is rendered again from outside, so the new text has to come from the component's own
    // timer.
    act(() => vi.advanceTimersByTime(120_000));
    expect(screen.getByRole('time')).toHaveTextContent('2 minutes ago');
  });

  it('a button that was busy gets its focus back, unless another control has it by then', () => {
    const buttons = (loading: boolean) => (
      <>
        <VZButton loading={loading}>Save</VZButton>
        <VZButton>Other</VZButton>
      </>
    );
    const { rerender } = render(buttons(false));
    const [save, other] = screen.getAllByRole('button');
    // In the first round nothing takes the focus while the button is busy, so it returns to Save.
    // In the second the user has moved on to Other, and taking the focus from there would be
    // wrong. The blur stands for the focus that a busy button loses.
    for (const next of [undefined, other]) {
      save?.focus();
      rerender(buttons(true));
      save?.blur();
      next?.focus();
      rerender(buttons(false));
      expect(next ?? save).toHaveFocus();
    }
  });

  it('toggles a checkbox by key and click, unless it is disabled', async () => {
    const onChange = vi.fn();
    render(
      <>
        <Checkbox disabled onChange={onChange}>
          Locked
        </Checkbox>
        <Checkbox checked onChange={onChange}>
          Open
        </Checkbox>
      </>,
    );
    // The blank between the two braces is a key press too. Tab passes over the locked box to the
    // open one, then the blank and Enter toggle it.
    await userEvent.keyboard('{Tab} {Enter}');
    await userEvent.click(screen.getByText('Open'));
    await userEvent.click(screen.getByText('Locked'));
    // Three calls, from two keys and one click. Each says false because nobody updates `checked`,
    // so the box stays ticked.
    expect(onChange.mock.calls).toEqual([[false], [false], [false]]);
  });
});

it.each([
  ['shows', 'a question mark', undefined],
  ['hides', 'any other button', () => {}],
] as const)('each click %s the tooltip of %s', async (deed, _, onClick) => {
  // Without onClick the button has nothing to do but explain itself, so a click brings the tooltip
  // up. With one, the click acts and the tooltip must go.
  render(<IconButton icon="?" label="Why" onClick={onClick} />);
  const button = screen.getByRole('button');
  // The focus is set beforehand, so whatever it does to the tooltip has happened before the first
  // click.
  act(() => button.focus());
  for (const click of [userEvent.click, userEvent.dblClick]) {
    await click(button);
    expect(screen.queryAllByRole('tooltip', { hidden: true })).toHaveLength(deed === 'shows' ? 1 : 0);
  }
});

describe('settings sections', () => {
  it('draws rows in the order given, with their analytics marks, and only active ones as buttons', () => {
    // The row with sort 2 stands first on purpose: Sections has to keep the order of the array and
    // not sort again.
    const rows = [
      new Row({
        cell: ListItem,
        properties: { title: 'Name', subTitle: 'Ada', onClick() {} },
        sort: 2,
        trackEvent: 'name_opened',
        trackProps: { role: 1 },
      }),
      new Row({ cell: ListItemMuliteLine, properties: { title: 'Notice', subTitle: '' }, sort: 1 }),
    ];
    const { container } = render(<Sections sections={[new SectionRecord({ title: 'Group', rows })]} />);
    expect(container).toHaveTextContent('GroupName AdaNotice Not set');
    // getByRole throws if it finds more than one button, so this also proves that the row without
    // onClick isn't one. The prop `role` becomes the data attribute track-role, and its number a
    // string.
    expect({ ...screen.getByRole('button').parentElement?.dataset }).toEqual({ track: 'name_opened', trackRole: '1' });
  });

  it('ignores a switch row for as long as its owner says that it is loading', async () => {
    // The owner marks the row as loading through the context it is handed, during the call itself.
    // The second click of the double click must already see that.
    const onCheck = vi.fn((_checked: boolean, row: ListItemSwitchContext) => {
      row.loading = true;
    });
    render(<ListItemSwitch title="Mute" checked={false} onCheck={onCheck} />);
    const row = screen.getByRole('switch', { name: 'Mute' });
    await userEvent.dblClick(row);
    expect(onCheck).toHaveBeenCalledExactlyOnceWith(true, expect.anything());

    // The same context object ends the loading later, so the row has to keep watching it after
    // onCheck has returned.
    act(() => {
      for (const [, context] of onCheck.mock.calls) context.loading = false;
    });
    await userEvent.click(row);
    expect(onCheck).toHaveBeenCalledTimes(2);
  });
});

describe('VZAvatar', () => {
  const [ada, bob] = [new Channel('ada', 1), new Channel('bob', 1)];
  // Reads the addresses in document order, so an index stands for the same avatar before and after
  // a change.
  const sources = () => [...document.querySelectorAll('img')].map((image) => image.getAttribute('src'));

  it('shows grey for a broken picture, and loads anew only the channel whose picture was replaced', () => {
    vi.useFakeTimers();
    render(
      <>
        <VZAvatar channel={ada} src="  " />
        <VZAvatar channel={bob} random="7" />
      </>,
    );
    // The blank src of the first avatar counts as none, so it falls back on the channel's own
    // address. The `random` of the second ends up behind the #.
    const [before, other] = sources();
    expect(other).toMatch(/users\/bob\/avatar\?v=\d+#7$/);
    fireEvent.error(document.querySelector('img') as Element);
    expect(sources()).toEqual([defaultAvatarSVG, other]);

    // The clock is moved on first, so that a tag taken from the time can't come out the same as
    // before.
    vi.advanceTimersByTime(1000);
    act(() => ZERuv.shared.changeChannelAvatarTag(ada));
    expect(sources()).toEqual([expect.stringContaining('users/ada/avatar?v='), other]);
    expect(sources()[0]).not.toBe(before);
  });

  it("follows the picture of a thread's group, and of a person whose direct chat names a space", () => {
    vi.useFakeTimers();
    // Neither channel is the one whose picture changes: the first ID carries a space prefix before
    // "ada", the second is a thread of the group "g1". Each avatar has to find the person or group
    // behind its ID, and stay as it is when the other's changes.
    const shown = [new Channel(`s${'a'.repeat(32)}_ada`, 1), new Channel('g1____t1', 5)];
    render(shown.map((channel) => <VZAvatar key={channel.channelID} channel={channel} />));
    for (const [index, changed] of [ada, new Channel('g1', 2)].entries()) {
      const before = sources();
      vi.advanceTimersByTime(1000);
      act(() => ZERuv.shared.changeChannelAvatarTag(changed));
      expect(sources().map((source, at) => source !== before[at])).toEqual(shown.map((_, at) => at === index));
    }
  });

  it('loads anew after an outage, unless it has done so just before', () => {
    vi.useFakeTimers();
    render(<VZAvatar channel={ada} />);
    const isNewAfter = (minutes: number) => {
      const before = sources();
      vi.advanceTimersByTime(minutes * 60_000);
      act(() => ZERuv.mittBus.emit('vz:outdated'));
      return sources()[0] !== before[0];
    };
    // The waits add up on one clock. After 4 minutes the picture is still fresh, after 6 it is
    // loaded anew, and 4 minutes from then it is fresh again. The refusal at 4 must not restart
    // the count, or the second answer would be false.
    expect([4, 2, 4].map(isNewAfter)).toEqual([false, true, false]);
  });

  it('tries a broken picture again when the connection is back', () => {
    // The spy has to be in place before the avatar is drawn, since it catches the listener that
    // the test calls later to play the connection's return.
    const listen = vi.spyOn(currentImRuntime().connectManager, 'addConnectStatusListener');
    render(<VZAvatar channel={ada} />);
    const before = sources();
    fireEvent.error(document.querySelector('img') as Element);
    act(() => listen.mock.lastCall?.[0](ConnectStatus.connected));
    // The same address is tried again, in place of the grey picture that the error had put there.
    expect(sources()).toEqual(before);
  });

  it('loads a lazy picture only when it comes near within its scroll area', () => {
    const disconnect = vi.fn();
    // Holds what the avatar passed to the observer, so the test can decide when the picture comes
    // near.
    let watch: { report: (entries: object[]) => void; root?: unknown } | undefined;
    vi.stubGlobal(
      'IntersectionObserver',
      class {
        observe() {}
        disconnect = disconnect;
        constructor(report: (entries: object[]) => void, { root }: IntersectionObserverInit) {
          watch = { report, root };
        }
      },
    );
    render(
      <nav style={{ overflowY: 'auto' }}>
        <p>
          <VZAvatar channel={ada} lazy />
        </p>
      </nav>,
    );
    // The paragraph in between doesn't scroll, so the search for the root has to go on up to the
    // nav.
    expect(watch?.root).toBe(screen.getByRole('navigation'));
    act(() => watch?.report([{ isIntersecting: false }]));
    // A new tag must not make a picture load that is still out of sight.
    act(() => ZERuv.shared.changeChannelAvatarTag(ada));
    expect(sources()).toEqual([defaultAvatarSVG]);

    act(() => watch?.report([{ isIntersecting: true }]));
    // The address is the one with the tag changed meanwhile, and the observer is let go, since a
    // picture once loaded needs no more watching.
    expect(sources()).toEqual([ZERuv.shared.avatarChannel(ada)]);
    expect(disconnect).toHaveBeenCalled();
  });
});

it.each([
  [{ count: 0 }, ''],
  [{ count: 99 }, '99'],
  [{ count: 100 }, '99+'],
  [{ count: 128, muted: true }, '128'],
])('Badge %o reads "%s"', (props, text) => {
  expect(render(<Badge {...props} />).container.textContent).toBe(text);
});

/**
 * Calls `load` while rendering, because an error boundary catches what is thrown there but not
 * what an event handler throws.
 */
const Part = ({ load }: { load: () => string }) => load();

it('ErrorBoundary names the part that failed and draws it again on retry', async () => {
  // React logs errors that a boundary has caught, which would clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const onError = vi.fn();
  const load = vi.fn((): string => {
    throw new Error('No members');
  });
  render(
    <ErrorBoundary moduleName="Contacts" onError={onError}>
      <Part load={load} />
    </ErrorBoundary>,
  );
  expect(screen.getByRole('alert')).toHaveTextContent(/Contacts.*No members/);
  expect(onError).toHaveBeenCalledOnce();

  // Takes the place of the throwing function, so the next drawing succeeds. It has to come before
  // the click on Retry.
  load.mockReturnValue('Drawn');
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }));
  expect(screen.getByText('Drawn')).toBeInTheDocument();
});
