import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import type { ComposerProps } from '../composing';
import { MailService } from '../gateway/mailService';
import type { MailAttachment, MailMessage } from '../gateway/records';
import { testMessage } from '../testing/testMail';
import { ComposerVM } from './ComposerVM';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  resetApp();
});

/**
 * The size of 2 agrees with the two bytes 'ok' that a download answers by default.
 */
const attachment = { partId: '2', filename: 'list.txt', contentType: 'text/plain', size: 2 };

/**
 * Parameters of type never let each test write its answers with the parameter types that it needs.
 */
type Answers = Partial<Record<keyof typeof MailService, (...values: never[]) => Promise<unknown>>>;

/** Notes each call of the gateway. A test replaces the answers that matter to it. */
function mounted(mode: ComposerProps['mode'], source?: Partial<MailMessage>, given: Answers = {}) {
  const calls: [name: string, ...values: unknown[]][] = [];
  const message = source && testMessage('m', source);
  // By default getMessage returns the message as it was opened, so nothing seems changed
  // elsewhere. Version 7 is easily told from the 3 that drafts start with, and given comes last to
  // replace any of these.
  const answers: Answers = {
    getMessage: async () => message,
    updateDraft: async (_ctx, id) => ({ id, draftVersion: 7 }),
    downloadAttachment: async () => new Blob(['ok']),
    ...given,
  };
  // Every method asked for becomes an async function that drops the context id, notes the call and
  // looks up its answer at that moment. Failed calls are therefore noted too, a test can swap an
  // answer midway, and a method without an answer resolves to undefined.
  const gateway = new Proxy(MailService, {
    get:
      (_service, name: keyof typeof MailService) =>
      async (_ctx: string, ...values: never[]) => {
        calls.push([name, ...values]);
        return answers[name]?.('box' as never, ...values);
      },
  });
  const events: string[] = [];
  // Notes the names of the events alone, in order, as the tests compare them.
  ZERuv.mittBus.on('*', (name) => void events.push(name));
  const onClose = vi.fn();
  const props = {
    mode,
    source: message,
    mailboxContextId: 'box',
    mailboxAddress: '',
    onClose,
  };
  const vm = new ComposerVM(props, gateway);
  vm.didMount();
  // Dropping gives up the typed text before the unmount.
  onTestFinished(() => {
    vm.drop();
    vm.didUnMount();
  });
  return { vm, calls, answers, events, onClose };
}

/** The next page finds only what was stored until then. */
function kill(vm: ComposerVM): void {
  // Copied first, because dropping and unmounting may change the storage, which a page that dies
  // has no chance to do. The copy is put back afterwards.
  const stored = { ...sessionStorage };
  vm.drop();
  vm.didUnMount();
  sessionStorage.clear();
  Object.assign(sessionStorage, stored);
}

/**
 * Returns a function, so the rejection arises when the gateway is called and not while the test is
 * being set up.
 */
const failure = (fields: object) => async () => Promise.reject(fields);

it.each<[ComposerProps['mode'], string, string[]]>([
  ['new', 'sendMessage', ['to', 'cc', 'bcc', 'subject', 'text', 'html', 'attachments']],
  ['forward', 'forward', ['to', 'text', 'html', 'attachments']],
  ['reply', 'reply', ['text', 'html', 'attachments']],
  ['reply-all', 'replyAll', ['text', 'html', 'attachments']],
])('sends %s as %s, with only what the gateway does not know', async (mode, name, fields) => {
  const { vm, calls, onClose, events } = mounted(mode, { subject: 'Hut', bodyHtml: '<p>Old</p>' });
  // 'Ä' is two bytes in UTF-8, C3 84, which gives w4Q= in base64. A file without a type is sent as
  // application/octet-stream, and an empty one stays in the list with empty content.
  await vm.addFiles([new File(['Ä'], 'a.bin'), new File([], 'empty.txt', { type: 'text/plain' })]);
  // Semicolon, line break and comma all separate, and the empty pieces at the end are left out.
  vm.edit({ to: 'a@x.test; b@x.test\n,', body: 'Hello' });
  await vm.send();
  // The body is the last argument, whether or not an id comes before it.
  const body = calls[0]?.at(-1) as Record<string, unknown>;
  expect([calls.length, calls[0]?.[0], Object.keys(body).sort()]).toEqual([1, name, fields.toSorted()]);
  expect(body).toMatchObject({
    ...{ text: 'Hello', html: '' },
    ...(fields.includes('to') && { to: ['a@x.test', 'b@x.test'] }),
    attachments: [
      { filename: 'a.bin', contentType: 'application/octet-stream', content: 'w4Q=' },
      { filename: 'empty.txt', contentType: 'text/plain', content: '' },
    ],
  });

  // A sent mail stays for a moment, and holds nobody up.
  expect([vm.status, vm.isUnfinished(), onClose.mock.calls.length]).toEqual([...['mail.status.sent', false, 0]]);
  // The composer closes within 450 ms. Only a new mail leads on to the sent ones.
  vi.advanceTimersByTime(450);
  expect(onClose).toHaveBeenCalledOnce();
  expect(events).toEqual(mode === 'new' ? ['mail-changed', 'mail-open-sent'] : ['mail-changed']);
});

it('goes where the user has asked to go while the mail was on its way, unless that failed', async () => {
  const { vm, answers, onClose, events } = mounted('new');
  const goOn = vi.fn();
  vm.edit({ to: 'a@x.test', body: 'Hello' });
  // The first sending fails and must forget the wish to leave; the second succeeds and follows it.
  // One call each of goOn and onClose in the end shows that the failed round caused neither.
  for (const answer of [failure({ status: 500 }), async () => undefined]) {
    answers.sendMessage = answer;
    const sent = vm.send();
    // No question is returned during the sending. The way out is remembered and taken once the
    // mail is gone.
    expect([vm.isUnfinished(), vm.ask(goOn, 'leave')]).toEqual([true, undefined]);
    await sent;
    vi.advanceTimersByTime(450);
  }
  expect([goOn, onClose].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
  expect(events).not.toContain('mail-open-sent');
});

it.each<[string, (vm: ComposerVM) => unknown]>([
  ['the button', (vm) => vm.saveAndClose()],
  ['a question', (vm) => vm.ask(() => {}, 'leave')?.onOk?.()],
])('goes where the user has asked to go while %s saved a draft, unless that failed', async (_, save) => {
  // The constant draft is declared further down, which is fine because this body runs after the
  // whole module has been evaluated.
  const { vm, answers, onClose } = mounted('edit-draft', draft);
  const goOn = vi.fn();
  vm.edit({ body: 'Hello' });
  for (const answer of [failure({ status: 500 }), async () => ({ id: 'd', draftVersion: 4 })]) {
    answers.updateDraft = answer;
    // One way of saving may reject and the other may not, so both are wrapped and a rejection is
    // swallowed; the counts at the end tell the outcome.
    const saved = Promise.resolve(save(vm)).catch(() => undefined);
    // Asked while the save is under way. In the second row this goOn takes the place of the empty
    // callback that the question came with.
    vm.ask(goOn, 'leave');
    await saved;
  }
  expect([goOn, onClose].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

it('asks for what is missing, and keeps the text when the mail does not go out', async () => {
  const { vm, calls, answers } = mounted('new');
  const failures: unknown[] = [];
  // Edits merge, so the second round has a recipient and a body of nothing but white space, which
  // counts as empty.
  for (const texts of [{ body: 'Hi' }, { to: 'a@x.test', body: ' \n' }]) {
    vm.edit(texts);
    await vm.send();
    failures.push(vm.failure?.fallback);
  }
  expect([failures, calls]).toEqual([['mail.compose.validationRecipient', 'mail.compose.validationBody'], []]);
  answers.sendMessage = failure({ status: 500 });
  vm.edit({ body: 'Hello' });
  await vm.send();
  // The activity has ended, so the user can try again, and the error is kept as the gateway gave
  // it.
  expect([vm.texts.body, vm.activity, vm.failure?.error]).toEqual(['Hello', undefined, { status: 500 }]);
});

it('keeps what is typed while it is typed, and nothing of what was typed back or given up', () => {
  const { vm } = mounted('reply', {});
  // Types for six seconds with 100 ms between letters. A store that waited for a longer pause
  // would hold nothing at the end; more than 45 of 60 letters means that less than 1.5 seconds of
  // typing is lost.
  for (let letters = 1; letters <= 60; letters++) {
    vm.edit({ body: 'x'.repeat(letters) });
    vi.advanceTimersByTime(100);
  }
  kill(vm);
  const { vm: second } = mounted('reply', {});
  expect(second.texts.body.length).toBeGreaterThan(45);
  // Killed right after the edit, with no time passing: emptying the text must clear the stored
  // copy at once, or the old text would return.
  second.edit({ body: '' });
  kill(second);
  const { vm: third } = mounted('reply', {});
  expect(third.texts.body).toBe('');
  for (const body of ['Hello', 'Hello there']) third.edit({ body });
  // The second edit may have left a store waiting on a timer. Five seconds later it must not have
  // brought the dropped text back.
  third.drop();
  vi.advanceTimersByTime(5000);
  kill(third);
  expect(mounted('reply', {}).vm.texts.body).toBe('');
});

const agentDraft = { draftId: 'd', draftVersion: 3, draftType: 'agent_reply_draft' };
const draft = { agentDraft, to: ['a@x.test'], bodyText: 'Hi', bodyHtml: '<b>Hi</b>' };

it('never updates a draft that may have gone out, and repeats only its sending', async () => {
  const { vm, calls, answers } = mounted('edit-draft', draft);
  const attempt = async (answer: (typeof answers)['sendDraft']) => {
    answers.sendDraft = answer;
    // Empties the array in place, since the gateway keeps pushing to this same one.
    calls.length = 0;
    await vm.send();
    // For updateDraft the third value is a body with a draftVersion. For sendDraft it is the
    // number itself, which has no such property and so is taken as it is.
    return [...calls.map(([name, id, value]) => [name, id, (value as MailDraft).draftVersion ?? value]), vm.isLocked];
  };
  type MailDraft = { draftVersion?: number };
  vm.edit({ subject: 'New' });
  // The update takes version 3 and returns 7, and 7 is sent. After the 504 nobody knows whether
  // the mail went out, so the draft is locked.
  expect(await attempt(failure({ status: 504 }))).toEqual([['updateDraft', 'd', 3], ['sendDraft', 'd', 7], true]);
  await expect(vm.save()).rejects.toThrow();
  // While locked, saving is refused and sending skips the update: changing the draft could alter
  // what is already on its way.
  expect(await attempt(failure({ code: 'ERR_NETWORK' }))).toEqual([['sendDraft', 'd', 7], true]);
  // A 409 is a definite answer and releases the lock, so the next attempt updates again, now from
  // version 7. Success locks the draft as well.
  expect(await attempt(failure({ status: 409 }))).toEqual([['sendDraft', 'd', 7], false]);
  expect(await attempt(async () => undefined)).toEqual([['updateDraft', 'd', 7], ['sendDraft', 'd', 7], true]);
});

it('sends the formatted body only while its text is untouched', async () => {
  const { vm, calls } = mounted('edit-draft', draft);
  // Saved untouched, the draft keeps its HTML. After the edit the HTML would contradict the text,
  // so it goes out empty, with the version that the first save returned.
  await vm.save();
  vm.edit({ body: 'Hi!' });
  await vm.save();
  expect(calls.map(([, , body]) => body)).toMatchObject([
    { html: '<b>Hi</b>', text: 'Hi', draftVersion: 3 },
    { html: '', text: 'Hi!', draftVersion: 7 },
  ]);
});

it.each<[string, Partial<MailMessage>]>([
  ['text', { bodyText: 'Hi there' }],
  ['recipient', { bcc: ['b@x.test'] }],
  ['file', { attachments: [attachment, { ...attachment, partId: '3' }] }],
  ['file for another of the same name and size', { receivedAt: '2026-03-01T10:00:01Z' }],
])(
  'tells when a draft of the user’s own got another %s in another window, and replaces that at the next try',
  async (_, changed) => {
    // A draft without agentDraft carries no version number, so a change elsewhere has to show in
    // the message itself.
    const opened = { to: ['a@x.test'], bodyText: 'Hi', attachments: [attachment] };
    const elsewhere = testMessage('m', { ...opened, ...changed });
    const { vm, answers } = mounted('edit-draft', opened);
    await vi.waitFor(() => expect(vm.obstacle).toBeUndefined());
    // From here on the gateway tells of the other window's draft, while the composer still holds
    // the one it opened.
    answers.getMessage = async () => elsewhere;
    vm.edit({ body: 'Hi!' });
    await expect(vm.save()).rejects.toMatchObject({ msg: expect.stringContaining('another window') });
    // Unmounted without a drop, so the typed text is still there for the next opening.
    vm.didUnMount();
    // Opened on the changed draft, the composer saves at once: the user has been told already, and
    // the typed 'Hi!' wins.
    const { vm: again, calls } = mounted('edit-draft', elsewhere, answers);
    await vi.waitFor(() => expect(again.obstacle).toBeUndefined());
    await again.save();
    expect(calls.filter(([name]) => name === 'updateDraft')).toMatchObject([['updateDraft', 'm', { text: 'Hi!' }]]);
  },
);

it('says before it replaces what the agent has written anew, and nothing of the kind once that has gone out', async () => {
  let stored = testMessage('m', draft);
  // Plays the version check of the service: an update must name the version that is stored, or it
  // is refused with 409.
  const updateDraft = async (_ctx: string, id: string, { draftVersion }: { draftVersion: number }) => {
    if (draftVersion !== stored.agentDraft?.draftVersion) throw { status: 409, msg: 'Conflict' };
    return { id, draftVersion: draftVersion + 1 };
  };
  // Knows the message by its id 'm' and not by the draft id 'd', so a look with the wrong one
  // would fail with 404.
  const getMessage = async (_ctx: string, id: string) => (id === 'm' ? stored : Promise.reject({ status: 404 }));
  const { vm } = mounted('edit-draft', draft, { updateDraft, getMessage });
  vm.edit({ body: 'Hi!' });
  // The agent moves the stored draft to version 4 while the composer still holds 3. The first save
  // is therefore refused with a warning, and the second one replaces the change.
  stored = { ...stored, bodyText: 'Hi there', agentDraft: { ...agentDraft, draftVersion: 4 } };
  await expect(vm.save()).rejects.toMatchObject({ msg: expect.stringContaining('replace that change') });
  await vm.save();

  // The message has lost its draft and is being delivered.
  stored = { ...stored, agentDraft: undefined, delivery: { status: 'sending', total: 1, delivered: 0 } };
  // Trying twice shows that here, unlike above, the warning doesn't clear the way for a second
  // attempt.
  for (const _ of [1, 2]) {
    await expect(vm.save()).rejects.toMatchObject({ msg: expect.stringContaining('sent already') });
  }
});

it('lets nothing out before the files of a draft are there', async () => {
  const { vm, calls } = mounted('edit-draft', { ...draft, attachments: [attachment] });
  await vm.send();
  // The single call belongs to loading the files; nothing was updated or sent. A composer that
  // still loads counts as unfinished.
  expect([vm.status, vm.isUnfinished(), calls.length]).toEqual(['mail.attachment.loading', true, 1]);
  await vi.waitFor(() => expect(vm.obstacle).toBeUndefined());
  // They are no change of the user's.
  expect(vm.isUnfinished()).toBe(false);
  await vm.save();
  // b2s= is base64 for 'ok', the downloaded content, so a save hands the files over again in full.
  expect(calls.at(-1)?.[2]).toMatchObject({ attachments: [{ filename: 'list.txt', content: 'b2s=' }] });
  // Another one of the same name and size is.
  for (const file of vm.files.list) vm.removeFile(file);
  await vm.addFiles([new File(['no'], 'list.txt', { type: 'text/plain' })]);
  expect(vm.isUnfinished()).toBe(true);
});

it('never takes the file that another window has just put in place of one for that one', async () => {
  // Part number and size are those of the old file and only the name differs, so the part number
  // alone doesn't identify a file.
  const replaced = testMessage('m', { attachments: [{ ...attachment, filename: 'new.txt' }] });
  const { vm, calls } = mounted('edit-draft', { attachments: [attachment] }, { getMessage: async () => replaced });
  await vi.waitFor(() => expect(vm.obstacle).toBeUndefined());
  // The user is told first, and the second save then carries the file that is really there.
  await expect(vm.save()).rejects.toMatchObject({ status: 409 });
  await vm.save();
  expect(calls.at(-1)?.[2]).toMatchObject({ attachments: [{ filename: 'new.txt' }] });

  // Nor after a look elsewhere.
  const { vm: left } = mounted(
    'edit-draft',
    { ...draft, attachments: [attachment] },
    { downloadAttachment: failure({ status: 503 }) },
  );
  await vi.waitFor(() => expect(left.obstacle).toBe('failed'));
  left.edit({ body: 'Hello' });
  // The edit before this gives the composer something to remember. On the return the remembered
  // list.txt must not stand in for the new file with the same part number.
  left.didUnMount();
  const { vm: back } = mounted('edit-draft', { ...draft, attachments: replaced.attachments });
  await vi.waitFor(() => expect(back.obstacle).toBeUndefined());
  expect(back.files.list.map(({ filename }) => filename)).toEqual(['new.txt']);
});

it('loads again only those files of a draft that are missing, also by itself, and lets go of one that has gone', async () => {
  const attachments = ['a', 'b', 'c'].map((partId) => ({ ...attachment, partId, filename: partId }));
  // Read at each download, so taking a part out of the set repairs it for the next attempt.
  const broken = new Set(['a', 'c']);
  const { vm, calls } = mounted(
    'edit-draft',
    { ...draft, attachments },
    {
      downloadAttachment: async (_ctx, _id, { partId }: { partId: string }) =>
        broken.has(partId) ? Promise.reject({ status: 503 }) : new Blob([partId]),
    },
  );
  // Settled means no longer loading, whether the files arrived or failed.
  const settled = () => vi.waitFor(() => expect(vm.obstacle).not.toBe('loading'));
  await settled();
  vm.edit({ body: 'Hello' });
  const failed = () => vm.files.list.filter(({ gap }) => gap === 'failed');
  expect([failed().length, vm.failure?.error]).toEqual([2, { status: 503 }]);

  broken.delete('a');
  // Stands for the renewal that comes without a click on retry.
  vm.renew();
  await settled();
  expect([vm.obstacle, failed().map(({ filename }) => filename)]).toEqual(['failed', ['c']]);
  const downloads = calls.filter(([name]) => name === 'downloadAttachment');
  // The first round asks for all three and the second for a and c, because b has arrived. The text
  // typed in between survives the loading.
  expect(downloads.map(([, , file]) => (file as MailAttachment).partId)).toEqual(['a', 'b', 'c', 'a', 'c']);
  // With the last unreadable file taken out there is no obstacle left, and the draft can be saved
  // without it.
  for (const file of failed()) vm.removeFile(file);
  expect([vm.status, vm.failure]).toEqual([undefined, undefined]);
  await vm.save();
  expect(calls.at(-1)?.[2]).toMatchObject({
    text: 'Hello',
    attachments: [
      { filename: 'a', content: 'YQ==' },
      { filename: 'b', content: 'Yg==' },
    ],
  });
});

it('gives up a draft whose files can not be read only with the user’s word', async () => {
  const source = { ...draft, attachments: [attachment] };
  const { vm, calls, onClose } = mounted('edit-draft', source, { downloadAttachment: failure({ status: 404 }) });
  await vi.waitFor(() => expect(vm.obstacle).toBe('failed'));
  // Sending or saving now would replace the draft by one without its file, so both are refused.
  // Even cancel doesn't close before the question is answered.
  await vm.send();
  await expect(vm.save()).rejects.toThrow();
  vm.cancel();
  expect([calls.map(([name]) => name), onClose.mock.calls.length]).toEqual([['getMessage', 'downloadAttachment'], 0]);
  expect(vm.ask(() => {}, 'close')?.content).toMatch(/could not be loaded|failed/i);
});

it('closes before the way out goes on, once it is saved', async () => {
  const { vm, onClose, answers, events } = mounted('new');
  const order: string[] = [];
  onClose.mockImplementation(() => void order.push('close'));
  // A new mail in which nothing was typed can be left without a question.
  expect(vm.isUnfinished()).toBe(false);

  vm.edit({ body: 'Hello' });
  const question = vm.ask(() => void order.push('leave'), 'leave');
  answers.createDraft = failure({ status: 503 });
  // The question passes the error on unchanged and neither closes nor leaves, so the user can
  // answer it a second time.
  await expect(question?.onOk?.()).rejects.toEqual({ status: 503 });
  expect([order, vm.isUnfinished()]).toEqual([[], true]);

  answers.createDraft = async () => undefined;
  await question?.onOk?.();
  // Closing has to come first, and after the save nothing counts as unfinished.
  expect([order, vm.isUnfinished()]).toEqual([['close', 'leave'], false]);
  expect(events).toEqual(['mail-open-drafts', 'mail-refresh']);
});

it('comes back after a kill with the files that it had, and waits for those that only the user has', async () => {
  // The three files share a part number and a size, so they differ by name alone.
  const [list, map, plan] = ['list', 'map', 'plan'].map((filename) => ({ ...attachment, filename }));
  const opened = { ...draft, attachments: [list, map] as MailAttachment[] };
  const { vm } = mounted('edit-draft', opened);
  await vi.waitFor(() => expect(vm.obstacle).toBeUndefined());
  for (const file of vm.files.list.slice(0, 1)) vm.removeFile(file);
  // While they are still being read.
  void vm.addFiles(['list', 'list'].map((name) => new File(['ok'], name)));
  // The two added files never reached the storage with their content. The next page knows their
  // names and nothing more.
  kill(vm);

  // Another window has added one meanwhile.
  const { vm: again, calls } = mounted('edit-draft', { ...draft, attachments: [list, map, plan] as MailAttachment[] });
  await vi.waitFor(() => expect(again.obstacle).toBe('lost'));
  const files = () => again.files.list.map(({ filename, gap }) => (gap ? `${filename}?` : filename));
  // The removed 'list' stays removed, 'plan' from the other window is taken over, and the two
  // added ones appear as gaps that only the user can fill.
  expect([files(), again.status]).toEqual([['map', 'plan', 'list?', 'list?'], 'mail.attachment.lost']);
  // One chosen file fills one gap of its name. The other gap remains and still blocks the sending.
  await again.addFiles([new File(['ok'], 'list')]);
  await again.send();
  expect([files(), calls.some(([name]) => name === 'updateDraft')]).toEqual([['map', 'plan', 'list?', 'list'], false]);
  for (const file of again.files.list.filter(({ gap }) => gap)) again.removeFile(file);
  expect(again.status).toBeUndefined();
  await again.send();
  // The last call is the sending, and the update just before it carries the files.
  expect(calls.at(-2)?.[2]).toMatchObject({ attachments: ['map', 'plan', 'list'].map((filename) => ({ filename })) });
});

it('comes back without the one of several files of a name that was taken out after a refused sending', async () => {
  // Part numbers follow the position, so they shift when a file before them is taken out. The name
  // is the same for all, and just the size tells them apart.
  const withSizes = (...sizes: number[]) => ({
    ...draft,
    attachments: sizes.map((size, at) => ({ ...attachment, partId: `${at + 1}`, size })),
  });
  // The update succeeds and the sending is refused, so the service now holds the draft without the
  // first file.
  const answers: Answers = {
    sendDraft: failure({ status: 400 }),
    downloadAttachment: async (_ctx, _id, { size }: MailAttachment) => new Blob(['x'.repeat(size)]),
  };
  const open = async (sizes: number[]) => {
    const { vm } = mounted('edit-draft', withSizes(...sizes), answers);
    await vi.waitFor(() => expect(vm.obstacle).toBeUndefined());
    return vm;
  };
  const vm = await open([1, 2, 3, 4]);
  const remove = (size: number) => {
    for (const file of vm.files.list) if (file.size === size) vm.removeFile(file);
  };
  remove(1);
  await vm.send();
  remove(3);
  kill(vm);
  // After the sending the service numbers the sizes 2, 3 and 4 as parts 1 to 3. Size 3 had been
  // part 3 and is now part 2; going by its old number would take out size 4 instead.
  expect((await open([2, 3, 4])).files.list.map(({ size }) => size)).toEqual([2, 4]);
});

it('keeps a file that can not be read in the list, and sends nothing without it', async () => {
  const { vm, calls } = mounted('new');
  vm.edit({ to: 'a@x.test', body: 'Hello' });
  // Of one that is too large the browser gives nothing, and no error.
  for (const outcome of ['error', 'load']) {
    // Fires the event without setting a result, for one read only. Both outcomes must become the
    // gap 'lost', including the 'load' that looks like success.
    vi.spyOn(FileReader.prototype, 'readAsDataURL').mockImplementationOnce(function (this: FileReader) {
      this.dispatchEvent(new ProgressEvent(outcome));
    });
    await vm.addFiles([new File(['1'], outcome)]);
  }
  await vm.send();
  expect([vm.files.list.map(({ gap }) => gap), vm.status]).toEqual([['lost', 'lost'], 'mail.attachment.lost']);
  expect(calls).toEqual([]);
  // These have the names of the two gaps and are read properly, so they fill them. MQ== is base64
  // for '1'.
  await vm.addFiles([new File(['1'], 'error'), new File(['1'], 'load')]);
  await vm.send();
  expect(calls).toMatchObject([['sendMessage', { attachments: [{ content: 'MQ==' }, { content: 'MQ==' }] }]]);
});

it('stores nothing of the mail that is answered', () => {
  // The answered mail has two million characters. What is stored stays under a thousand, so it can
  // hold little more than the typed text.
  const { vm } = mounted('reply', { bodyText: 'x'.repeat(1e6), bodyHtml: 'x'.repeat(1e6) });
  vm.edit({ body: 'Hello' });
  vm.keep();
  expect(JSON.stringify({ ...sessionStorage }).length).toBeLessThan(1000);
});

it('says that it may have been sent once the answer is lost, also on the next page', async () => {
  const lost = { code: 'ERR_NETWORK' };
  const { vm, answers } = mounted('new');
  vm.edit({ to: 'a@x.test', body: 'Hello' });
  // Offline at the time of the call, the request can't have left the computer, so a lost answer
  // raises no doubt.
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const attempt = async () => {
    await vm.send();
    return [vm.failure?.error, vm.mayBeSent];
  };
  answers.sendMessage = failure(lost);
  expect(await attempt()).toEqual([lost, false]);
  isOnline.mockReturnValue(true);
  const refused = { status: 400 };
  answers.sendMessage = failure(refused);
  // A 400 is an answer: the service has refused the mail, so it wasn't sent.
  expect(await attempt()).toEqual([refused, false]);
  answers.sendMessage = failure(lost);
  // Online and without an answer, the mail may have arrived.
  expect(await attempt()).toEqual([lost, true]);
  // What went out then hasn't come back.
  isOnline.mockReturnValue(false);
  expect(await attempt()).toEqual([lost, true]);
  // This sending never ends. The page dies in the middle of it, and the doubt has to be in the
  // storage already for the next page to show it.
  answers.sendMessage = () => new Promise(() => {});
  void vm.send();
  kill(vm);
  const { vm: again } = mounted('new', undefined, { sendMessage: failure(refused) });
  expect([again.texts.body, again.mayBeSent]).toEqual(['Hello', true]);
  // This try was refused, and not the one before.
  await again.send();
  // The doubt about the earlier sending outlasts this refusal.
  expect([again.mayBeSent, again.outlives]).toEqual([true, 'place']);
});
