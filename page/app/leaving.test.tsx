/*
 * Pairs each kind of unfinished work with each way out of the page and checks that exactly one of
 * two things happens: the user is asked, or the way out goes through and the work is found again
 * after a return. A holder knows how to open its view, begin the work and tell whether it is
 * there; a way gets a `leave` callback and calls it unless something holds it back. The two tables
 * are crossed into one list of test cases, so a new holder or way is tested against the whole
 * other table. `leave` unmounts the views, so what comes back must have been kept outside them.
 */
import { File as StorableFile } from 'node:buffer';
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import type { ReactElement } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { keepUnsentMessages } from '@/base/unsentMessages';
import { ChannelSettingInlineEditRow } from '@/contacts/channelSettings/rows/InlineEditRow';
import { GroupMdEditor } from '@/contacts/group/GroupMdEditor';
import { GroupMdVM } from '@/contacts/group/GroupMdVM';
import { Conversation } from '@/conversation/Conversation';
import type { ConversationHandle } from '@/conversation/ConversationHandle';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import '@/framework/leaving/askToLeave';
import { guardPageEnd } from '@/framework/leaving/guardPageEnd';
import { rightPane, wholePage } from '@/framework/leaving/places';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { pageScope } from '@/im/model/imScope';
import { ConversationProvider } from '@/im/sources/conversationProvider';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { UploadContent } from '@/imClient/contents';
import { MessageTask } from '@/imClient/messageTask';
import { Channel, Message } from '@/imClient/records';
import { ComposerFeature } from '@/mail/compose/ComposerFeature';
import { McpCreateModal } from '@/market/connectors/form/McpCreateModal';
import type { Skill } from '@/market/records/skills';
import { EditSkillModal } from '@/market/skills/form/EditSkillModal';
import { ReviewSubmitModal } from '@/market/submission/ReviewSubmitModal';
import { createDetailActions } from '@/summary/detail/createDetailActions';
import { DetailContext } from '@/summary/detail/detailContext';
import { SummaryEditor } from '@/summary/detail/editing/SummaryEditor';
import { SummaryDetailVM } from '@/summary/detail/model/SummaryDetailVM';
import { RegenerateDialog } from '@/summary/detail/regenerate/RegenerateDialog';
import { messaging, stateOf } from '@/summary/detail/testing/task';

// A new database for each test keeps a draft or file stored by one pair from turning up in the
// next, where it would pass for work that came back.
beforeEach(() => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'acme' });
  new DataSourceModule().init();
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
  vi.spyOn(ZERuv.apiClient, 'request').mockResolvedValue({ status: 200, headers: new Headers(), data: {} });
  vi.spyOn(ConversationProvider.prototype, 'syncMessages').mockResolvedValue([]);
  guardPageEnd();
});
// The views are unmounted first, while the app state they were drawn with still stands.
afterEach(() => {
  cleanup();
  resetApp();
});

interface Holder {
  /** Opens its view, as for the first time or after a return. */
  open(): unknown;
  /**
   * May return a promise. The test awaits it before it tries to leave.
   */
  begin(): unknown;
  /**
   * Asked repeatedly until it is true, so it must change nothing, and may be false while the view
   * is still loading.
   */
  isThere(): boolean;
}

const TEXT = 'Half a thought';
/**
 * Looks the fields up anew at each call, since a reopened view has other elements. Without a field
 * it gives an empty array instead of throwing, so `isThere` is simply false.
 */
const fields = () => screen.queryAllByRole<HTMLInputElement>('textbox');

/** A view with text fields, of which the one at `index` is filled in. */
const typedIn = (view: () => ReactElement, index = 0): Holder => ({
  open: () => render(view()),
  async begin() {
    // A view may draw its fields late. With `index` 1 this waits until there are two.
    await waitFor(() => expect(fields().length).toBeGreaterThan(index));
    fireEvent.change(fields()[index] as HTMLInputElement, { target: { value: TEXT } });
  },
  isThere: () => fields().some(({ value }) => value === TEXT),
});

const close = () => {};
const chat = new Channel('bo', 1);
const file = () => new StorableFile(['1'], 'plan.pdf', { type: 'application/pdf' }) as unknown as File;

function files(): Holder {
  // Set when the conversation hands out its handle. Until then `begin` adds nothing, and `isThere`
  // compares undefined with 1 and is false.
  let view: ConversationHandle | undefined;
  return {
    open() {
      render(
        <Conversation
          channel={chat}
          onContext={(opened) => {
            view = opened;
          }}
        />,
      );
    },
    begin: () => view?.addPendingAttachments([file()]),
    isThere: () => view?.getPendingAttachments().length === 1,
  };
}

/** It goes on without a view, and comes back to its chat when the page is another one. */
function upload(): Holder {
  const inChat = files();
  const tasks = () => pageScope.im.taskManager.taskMap;
  // Does nothing when started, so the task neither finishes nor fails, and the upload counts as
  // running until the test clears the map.
  class Upload extends MessageTask {
    start() {}
    cancel() {}
    restart() {}
  }
  return {
    open: inChat.open,
    begin() {
      const { chatManager } = pageScope.im;
      // The spy must be in place before `keepUnsentMessages` runs, as it collects the listeners
      // registered there. The message is then handed to them directly, without being sent.
      const listening = vi.spyOn(chatManager, 'addMessageListener');
      keepUnsentMessages();
      const message = new Message(chat, Object.assign(new UploadContent(), { file: file() }));
      for (const [listener] of listening.mock.calls) listener(message);
      tasks().set('upload', new Upload(message));
    },
    // While the page lives on, the task in the map is proof enough. The way that ends the session
    // empties the map, so there the file has to be back in the composer.
    isThere: () => tasks().size === 1 || inChat.isThere(),
  };
}

function summary(draw: (actions: ReturnType<typeof createDetailActions>) => ReactElement): () => ReactElement {
  return () => {
    // Each opening builds a new view model, so a text that returns can't come from the memory of
    // the former one. Editing and the regenerate dialog are both opened, which lets one helper
    // serve both views.
    const vm = new SummaryDetailVM(() => ({ taskId: 7 }), messaging);
    vm.patch(stateOf());
    const actions = createDetailActions(vm);
    actions.editing.start('result');
    actions.regenerate.open();
    return <DetailContext value={{ vm, state: vm.state, actions }}>{draw(actions)}</DetailContext>;
  };
}

const editor = { channel: chat, title: 'Notice', value: '', multiline: true, onSave: async () => true };
const host = { onStored: close, onDone: close, onClose: close };
/**
 * The snapshot promise never settles, because its executor is the function that does nothing. The
 * form has to keep its text while that load is still pending.
 */
const target = { pluginId: 'p', name: 'n', isUpgrade: true, loadSnapshot: () => new Promise<never>(close) };
const skill = { id: 's', name: 's', displayName: 'S', tags: [] as string[], version: '1.0.0' } as Skill;
const skillHost = { onStored: close, onUpdated: close, onPublished: close, onClose: close };

/**
 * Factories rather than holders, so that each pair starts with its own view handle.
 */
const HOLDERS: Record<string, () => Holder> = {
  'files in the composer': files,
  'a running upload': upload,
  'a mail': () =>
    typedIn(() => <ComposerFeature mode="new" mailboxContextId="box" mailboxAddress="a@x.test" onClose={close} />),
  'a connector': () => typedIn(() => <McpCreateModal {...host} />),
  'a skill': () => typedIn(() => <EditSkillModal skill={skill} categories={[]} {...skillHost} />, 1),
  'a new version': () => typedIn(() => <ReviewSubmitModal target={target} onSubmitted={close} onClose={close} />, 1),
  'GROUP.md': () => typedIn(() => <GroupMdEditor canEdit vm={new GroupMdVM(new Channel('launch', 2))} />),
  'a notice': () => ({
    ...typedIn(() => <ChannelSettingInlineEditRow {...editor} />),
    // This row has to be clicked before it offers a text field, also after a return.
    open() {
      render(<ChannelSettingInlineEditRow {...editor} />);
      fireEvent.click(screen.getByRole('button'));
    },
  }),
  'an edited summary': () => typedIn(summary(() => <SummaryEditor />)),
  'feedback on a summary': () => typedIn(summary(({ regenerate }) => <RegenerateDialog regenerate={regenerate} />)),
};

/** Each calls `leave` unless somebody minds. */
const WAYS: Record<string, (leave: () => void) => unknown> = {
  'another menu, chat, page or space, a notification, a link, Back': (leave) => rightPane.leave(leave),
  'a menu that is switched off': (leave) => {
    // Not awaited, and `leave` follows at once: this way out asks nobody, so the work must come
    // back.
    void rightPane.end();
    leave();
  },
  'reload, close and quit': (leave) => {
    // `dispatchEvent` returns false once a listener has prevented a cancelable event. Were it not
    // cancelable, the result would be true even with a listener that minds.
    if (window.dispatchEvent(new Event('beforeunload', { cancelable: true }))) leave();
  },
  'log out': (leave) => wholePage.signOut(leave),
  'the end of the session': async (leave) => {
    // Listeners may put promises into this array. They are awaited before the views go, so that
    // whatever is being stored is complete.
    const deeds: Promise<unknown>[] = [];
    bus.emit('vz:session-ended', deeds);
    await Promise.all(deeds);
    pageScope.im.taskManager.taskMap.clear();
    leave();
  },
};

/**
 * Ten holders and five ways make 50 tests.
 */
const PAIRS = Object.keys(HOLDERS).flatMap((holder) => Object.keys(WAYS).map((way) => [holder, way] as const));

it.each(PAIRS)('%s: %s asks or brings it back', async (name, way) => {
  const holder = HOLDERS[name]?.() as Holder;
  holder.open();
  await holder.begin();
  const leave = vi.fn(cleanup);
  const isAsked = vi.fn();
  // Added after the guard from `beforeEach`, so it runs later and sees whether an earlier listener
  // has prevented the default.
  window.addEventListener('beforeunload', (event) => event.defaultPrevented && isAsked(), { once: true });
  await WAYS[way]?.(leave);
  await waitFor(() => {
    // A question is either a dialog in the document or a prevented unload. The sum must be 1: 0
    // means that nothing has happened yet, and 2 that the user was asked and the page left all the
    // same.
    const questions = document.querySelectorAll('.vz-modal-confirm').length + isAsked.mock.calls.length;
    expect(questions + leave.mock.calls.length).toBe(1);
  });
  // The user was asked and the view still stands, so there is no return to check.
  if (leave.mock.calls.length === 0) return;
  holder.open();
  await waitFor(() => expect(holder.isThere()).toBe(true));
});

// An open editor counts as unfinished only after typing. Untouched, it takes over the new value,
// and `leave` runs synchronously, without a question.
it('shows a text that somebody else has changed in an editor where nobody has typed, and minds no way out', async () => {
  const row = (value: string) => <ChannelSettingInlineEditRow {...editor} value={value} />;
  const { rerender } = render(row('At ten'));
  fireEvent.click(screen.getByRole('button'));
  rerender(row('At noon'));
  expect(fields().map(({ value }) => value)).toEqual(['At noon']);
  const leave = vi.fn();
  rightPane.leave(leave);
  expect(leave).toHaveBeenCalledOnce();
});
