/*
 * Checks how long the notice of a failed deed stays. A small window of nested pages holds buttons
 * that each begin a deed and store its complaint in `begun`; a test presses one, lets it fail at a
 * moment of its choice, then acts on and reads which alerts are left. A deed has to be pressed
 * before it can fail, and pending work has to settle before the notices are read.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { type ReactNode, useRef, useState } from 'react';
import { beforeAll, expect, it } from 'vitest';
import { loadBaseTexts } from '../text/i18n';
import { beginDeed, type Complain, succeeds } from './deed';
import { usePage } from './usePage';
import { VZModal } from './VZModal';
import { vzConfirm } from './vzConfirm';

const SAVE = 'base.botDetail.remarkUpdateFailed';
const LOAD = 'base.channelSetting.toggleFailed';
const notices = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * An empty async act lets waiting promises and the redraws they cause finish.
 */
const settle = () => act(async () => {});

/** The deeds begun so far, by the name of their button. */
const begun: Record<string, Complain> = {};
/**
 * Does nothing for a name that hasn't been pressed yet. After several presses it fails the latest
 * deed of that name.
 */
const fail = (name: string, reason?: unknown) => act(() => begun[name]?.(reason));

function Deed({ name, text = SAVE, about }: { name: string; text?: typeof SAVE | typeof LOAD; about?: string }) {
  return (
    <button
      type="button"
      onClick={() => {
        // Has to run within the click: beginDeed notes the page that is current at that moment and
        // withdraws the notice of the same deed.
        begun[name] = beginDeed(text, about);
      }}
    >
      {name}
    </button>
  );
}

/**
 * A page that can stand inside another. The content false stands for a page that is covered.
 */
function Place({ content, children }: { content: string | false; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  const page = usePage(place, content);
  return (
    <div ref={place} {...page}>
      {children}
    </div>
  );
}

/**
 * Next and Cover change the middle place, while the three inner deeds stand one level deeper, so a
 * notice has to go with a page around its own. "outside" has neither text nor `about` of its own,
 * which makes it the same deed as "save".
 */
function Window() {
  const [content, setContent] = useState<string | false>('first');
  const [dialog, setDialog] = useState(false);
  return (
    <>
      <Place content="frame">
        <button type="button" onClick={() => setContent('second')}>
          Next
        </button>
        <button type="button" onClick={() => setContent(false)}>
          Cover
        </button>
        <button type="button" onClick={() => setDialog(true)}>
          Open
        </button>
        <Deed name="outside" />
        <Place content={content}>
          <Place content="inner">
            <Deed name="save" />
            <Deed name="load" text={LOAD} />
            <Deed name="save other" about="other" />
          </Place>
        </Place>
      </Place>
      <VZModal visible={dialog} title="Dialog" footerConfig={{ onOk() {} }} onCancel={() => setDialog(false)} />
    </>
  );
}

// The fallback wording is compared in plain text, so the texts have to be loaded first.
beforeAll(loadBaseTexts);

it.each([
  { name: 'the same deed is tried again', steps: ['save'], left: [] },
  { name: 'one of its kind is tried that is told apart', steps: ['save other'], left: ['offline'] },
  { name: 'another deed is tried', steps: ['load'], left: ['offline'] },
  { name: 'its page shows something else', steps: ['Next'], left: [] },
  { name: 'its page is covered', steps: ['Cover'], left: [] },
  { name: 'a dialog opens above and closes again', steps: ['Open', 'Cancel'], left: ['offline'] },
])('when $name, $left is left of a failure', async ({ steps, left }) => {
  render(<Window />);
  press('save');
  fail('save', 'offline');
  // These presses follow the failure almost at once. They have to count as acts of the user, or
  // the notice would pass for unread and move to the page beneath.
  for (const step of steps) press(step);
  await settle();
  expect(notices()).toEqual(left);
});

it('tells of a deed that outlives its page, until it is tried again', async () => {
  render(<Window />);
  press('save');
  // The page is left before the deed fails, so the notice goes to a page still standing beneath,
  // which Cover then doesn't touch.
  press('Next');
  fail('save');
  press('Cover');
  await settle();
  expect(notices()).toEqual(['Failed to update remark']);
  // The same deed as "save", begun from another button, so it withdraws the notice.
  press('outside');
  await settle();
  expect(notices()).toEqual([]);
});

it.each(['before', 'after'])(
  'gives the page beneath what a question began that closes %s the failure',
  async (order) => {
    render(<Window />);
    press('save');
    // The promise's executor runs at once and replaces this placeholder, so the test can settle
    // the deed when it likes.
    let settleDeed = (_value?: unknown) => {};
    const deed = new Promise((resolve) => {
      settleDeed = resolve;
    });
    const onOk = () => {
      const done = succeeds(
        deed.then(() => Promise.reject({ msg: 'offline' })),
        SAVE,
      );
      // Given the promise, the question stays open until the deed has failed; given undefined, it
      // closes first.
      return order === 'after' ? done : undefined;
    };
    act(() => void vzConfirm({ content: 'Sure?', onOk }));
    press('OK');
    await act(async () => settleDeed());
    // The question closes although the deed failed, and in either order the notice outlives it.
    // Closed afterwards, with no act in between, it counts as unread and is handed on.
    expect([screen.queryByRole('dialog'), notices()]).toEqual([null, ['offline']]);
    // Leaving the page beneath takes the notice along, which proves that it belonged there.
    press('Next');
    await settle();
    expect(notices()).toEqual([]);
  },
);

it('leaves a notice alone that says how long it stays, as it may hold the only way to a text', async () => {
  render(<Window />);
  press('save');
  // A `duration`, even 0, keeps the notice out of the list of complaints, so neither a new try nor
  // leaving the page can withdraw it.
  const refuse = (text: string) =>
    act(() => begun.save?.('offline', { duration: 0, action: { label: `Copy ${text}`, onClick() {} } }));
  refuse('my text');
  for (const step of ['save', 'Next']) press(step);
  refuse('my next text');
  await settle();
  // Both notices say "offline", yet each must keep its button. The press is the check itself, as
  // it throws when the button is gone.
  for (const text of ['my text', 'my next text']) press(`Copy ${text}`);
  await settle();
});

it('prefers its own words to those of a failure that nobody knows', async () => {
  render(<Window />);
  press('save');
  // This reason says nothing useful, so it has to count as no message and give way to the deed's
  // own text.
  fail('save', 'Unknown error');
  await settle();
  expect(notices()).toEqual(['Failed to update remark']);
});

it('keeps the one notice of two deeds that failed alike until both are mended', async () => {
  render(<Window />);
  // Both deeds fail with the same word and share one alert, but each holds its own claim to it.
  // Trying "load" again gives up one claim and the alert stays; "save" gives up the last.
  for (const name of ['save', 'load']) {
    press(name);
    fail(name, 'offline');
  }
  press('load');
  await settle();
  expect(notices()).toEqual(['offline']);
  press('save');
  await settle();
  expect(notices()).toEqual([]);
});
