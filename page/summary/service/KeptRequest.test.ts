/*
 * Checks that an unfinished request for a summary is kept in session storage, with its text and
 * the chats chosen for it. Each form is wrapped in the same functions, `type`, `choose` and `now`,
 * so that the same tests run on all of them. Opening a form again plays a reload, and `closeAfter`
 * plays several windows whose entries end up in one storage.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { resetApp } from '@/framework/testing/testApp';
import { AgentChatVM } from '../create/agent/AgentChatVM';
import { SummaryCreateVM } from '../create/SummaryCreateVM';
import { loadTexts } from '../create/testing/loadTexts';
import { legacySummaryMessagingPort } from '../port/legacySummaryMessagingPort';
import { WorkbenchVM } from '../workbench/page/WorkbenchVM';
import { envelope, stubSummary } from './testing/stubSummary';

beforeEach(async () => {
  await loadTexts();
  stubSummary(() => envelope({ messages: [] }));
});
afterEach(resetApp);

const chat = (id: string) => ({ chat_id: id, chat_type: 'group' as const, name: id, member_count: null });

/** Each way to a new summary: what is typed there, and which chats it reads. */
const forms = {
  // The names of these entries also complete the storage key `summary:` in the last test, so they
  // can't be renamed freely.
  workbench() {
    const setting = { spaceId: 'acme', source: 'summary_home', directTeamWorkflow: false, onOpenTask() {} } as const;
    const vm = new WorkbenchVM(setting, legacySummaryMessagingPort);
    const chosen = () => vm.controller.model.scope.selectedChannels.map(({ chatId }) => chatId);
    return { type: vm.type, choose: vm.scopeEditor.chooseChats, now: () => [vm.text, chosen()] };
  },
  topic() {
    const vm = new SummaryCreateVM(() => ({}));
    const choose = (chats: ReturnType<typeof chat>[]) => setChats(vm, chats);
    return { type: vm.type, choose, now: () => [vm.topic, vm.sources.chats.map(({ chat_id }) => chat_id)] };
  },
  agent() {
    const vm = new AgentChatVM(() => ({}));
    const choose = (chats: ReturnType<typeof chat>[]) => setChats(vm, chats);
    return { type: vm.type, choose, now: () => [vm.text, vm.sources.chats.map(({ chat_id }) => chat_id)] };
  },
};

/** An empty choice in the dialog changes nothing: chats go one by one. */
function setChats({ sources }: SummaryCreateVM | AgentChatVM, chats: ReturnType<typeof chat>[]): void {
  // A filled choice replaces the whole list, so choosing just `launch` also drops `design`.
  if (chats.length > 0) sources.chooseChats(chats);
  else for (const { chat_id } of sources.chats) sources.removeChat(chat_id);
}

/** The next window finds of each entry what was written last, by whichever window. */
function closeAfter(...windows: (() => void)[]): void {
  // Entries are gathered by key. A later window overwrites an equal key, while an entry that only
  // an earlier window wrote stays. So parts of one request, if kept apart under shared keys, could
  // come from different windows.
  const left = new Map<string, string>();
  for (const use of windows) {
    // Session storage belongs to one window, so each begins without the entries of the one before.
    for (const key of safeSessionStorage.keys()) safeSessionStorage.removeItem(key);
    use();
    for (const key of safeSessionStorage.keys()) {
      if (key.startsWith('zuno.draft:')) left.set(key, safeSessionStorage.getItem(key) ?? '');
    }
  }
  for (const key of safeSessionStorage.keys()) safeSessionStorage.removeItem(key);
  for (const [key, value] of left) safeSessionStorage.setItem(key, value);
}

// The first window ends with a text and `launch`. The second writes later, but only a choice and
// no text. The text has to come back with `launch`, not with the emptied choice of the second
// window.
it.each(Object.entries(forms))('a text is read with what was chosen for it, not in another window: %s', (_, open) => {
  closeAfter(
    () => {
      const form = open();
      form.choose([chat('launch'), chat('design')]);
      form.type('Only Launch');
      // The choice changes after the typing, so what is kept with the text has to follow later
      // changes too.
      form.choose([chat('launch')]);
    },
    () => {
      const form = open();
      // Choosing and then removing makes sure that this window really has written something, and
      // that its last state is an empty choice.
      form.choose([chat('design')]);
      form.choose([]);
    },
  );
  const form = open();
  expect(form.now()).toEqual(['Only Launch', ['launch']]);
  // Without its text, the choice is still there after a reload.
  form.type('');
  // The new form shares nothing with the old one but the storage, so `launch` can only come from
  // there.
  expect(open().now()).toEqual(['', ['launch']]);
});

it.each(Object.entries(forms))('a text that an earlier version has kept is still there: %s', (kind, open) => {
  // The topic form reads an object with a `topic`, the others a bare text. Neither holds any
  // chats, so the choice has to come out empty instead of failing.
  new KeptInput(`summary:${kind}`).keep(kind === 'topic' ? { topic: 'This week' } : 'This week');
  expect(open().now()).toEqual(['This week', []]);
});
