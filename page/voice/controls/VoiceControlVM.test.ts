/*
 * Runs the view model with its real runtime and key handling against a faked microphone, recorder
 * and server, and checks what is sent, what the field then holds and whether the microphone is
 * closed again. `setUp` installs the fakes and mounts a control; a test then presses, types or
 * leaves the window and moves the clock on with `pass`. The clock stands still otherwise, so a
 * test picks the phase it wants by the milliseconds it lets go by. App and settings are shared
 * between the tests and are reset after each.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { stackDialog } from '@/framework/controls/dialogStack';
import { withTranscription } from '@/framework/format/dictatedText';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { ConnectStatus } from '@/imClient/connectManager';
import { LocalModelService } from '../clients/localModelService';
import { VoiceFeedback } from '../clients/voiceFeedback';
import { type VoiceConfig, VoiceService } from '../clients/voiceService';
import { VoiceRuntime } from '../engine/voiceRuntime';
import type { VoiceSettings } from '../settings/voiceSettings';
import { voiceSettingsStore } from '../settings/voiceSettingsStore';
import type { DictationField } from './placement';
import { type VoiceControlHost, VoiceControlVM } from './VoiceControlVM';

class FakeRecorder extends EventTarget {
  static isTypeSupported = () => true;
  state = 'inactive';
  start() {
    this.state = 'recording';
  }
  stop() {
    this.state = 'inactive';
    // The data and then the end come in a later task, as from a real recorder, so whoever stops it
    // must go on listening. The three bytes of "hum" matter to the test of the size limit.
    setTimeout(() => {
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['hum']) }));
      this.dispatchEvent(new Event('stop'));
    });
  }
}

const TAP = { shortcutWindows: 'shift-right', speakingMode: 'toggle' } as const;
const HOLD = { shortcutWindows: 'shift-right', speakingMode: 'hold' } as const;
/**
 * A start at 0 is opening until 100 and recording from then on. A held key starts only after 500
 * ms, so its grant comes at 600.
 */
const GRANT_MS = 100;
const ANSWER_MS = 200;

/**
 * The async variant also lets promises settle between the timers, so `pass(0)` is enough for an
 * answer without a delay.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const SHIFT = { key: 'Shift', code: 'ShiftRight' };
const key = (type: string, init: KeyboardEventInit = SHIFT) => window.dispatchEvent(new KeyboardEvent(type, init));
const tap = () => {
  key('keydown');
  key('keyup');
};
/**
 * The id is set before the event, for listeners that read the shared state.
 */
const enterSpace = (spaceId: string) => {
  ZERuv.shared.currentSpaceId = spaceId;
  ZERuv.mittBus.emit('space-changed', undefined);
};
const leaveWindow = () => window.dispatchEvent(new Event('blur'));
const later = <Value>(ms: number, value: Value) => new Promise<Value>((resolve) => setTimeout(resolve, ms, value));

afterEach(() => {
  resetApp();
  voiceSettingsStore.setUserId('');
});

/** A control beside "keep this" with "this" selected. The recogniser answers "NEW". */
async function setUp(
  settings: Partial<VoiceSettings>,
  place: VoiceControlHost['place'] = 'composer',
  config?: VoiceConfig,
) {
  // Comes first, so that the delays below run on the fake clock.
  vi.useFakeTimers();
  // `opened` counts the grants. `open` falls back to 0 when a track is stopped, so a 1 at the end
  // of a test is a microphone left on.
  const microphone = { opened: 0, open: 0 };
  const getUserMedia = vi.fn(async (_: MediaStreamConstraints) => {
    await later(GRANT_MS, undefined);
    microphone.opened++;
    microphone.open = 1;
    return { getTracks: () => [{ stop: () => Object.assign(microphone, { open: 0 }) }] };
  });
  // `onLine` makes the control usable without a local model. The tests set the shortcut for
  // Windows only, and rely on this user agent being given that one.
  vi.stubGlobal('navigator', { onLine: true, userAgent: 'Linux', mediaDevices: { getUserMedia } });
  vi.stubGlobal('MediaRecorder', FakeRecorder);
  vi.spyOn(ZERuv.apiClient, 'get').mockResolvedValue({ enabled: true, ...config });
  const post = vi.spyOn(ZERuv.apiClient, 'post').mockImplementation(() => later(ANSWER_MS, { text: 'NEW' }));
  const said = noteToldFailures();
  signInApp({ uid: 'ann', token: 't' });
  voiceSettingsStore.set({ enabled: true, localEnabled: false, ...settings });

  // "keep " is five characters long, so 5 to 9 is "this".
  const input = { value: 'keep this', selection: { from: 5, to: 9 }, focused: true };
  const field: DictationField = {
    hasFocus: () => input.focused,
    text: () => input.value,
    selection: () => input.selection,
    textIn: ({ from, to }) => input.value.slice(from, to),
    find(text) {
      const from = input.value.indexOf(text);
      return from < 0 ? undefined : { from, to: from + text.length };
    },
    // Changes the text but not the selection, which a test has to move itself.
    apply(...result) {
      input.value = withTranscription(input.value, ...result);
    },
  };
  const runtime = new VoiceRuntime(new VoiceService(), new LocalModelService(), new VoiceFeedback());
  const onStarting = vi.fn();
  // The chat context fails every time, and recordings must be sent all the same.
  const vm = new VoiceControlVM(
    () => ({ place, field: () => field, getChatContext: () => Promise.reject(new Error()), onStarting }),
    runtime,
  );
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  await pass(0);
  // One entry for each request, so its length counts the recordings that were sent.
  const sent = () => post.mock.calls.map(([, form]) => (form as FormData).get('context_text'));
  return { vm, input, microphone, getUserMedia, sent, said, onStarting };
}

// The released Shift was never pressed here: in hold mode, a composer's recording that was begun
// otherwise also ends when Shift, Meta or Control is let go.
it.each<[string, Partial<VoiceSettings>, (vm: VoiceControlVM) => unknown]>([
  ['a click', TAP, (vm) => vm.press()],
  ['the time limit', TAP, () => pass(60_000)],
  ['a tap', TAP, tap],
  ['a released modifier', HOLD, () => key('keyup')],
  ['leaving the window', TAP, leaveWindow],
])('an edit that ends by %s sends the selection, once, whatever stops follow', async (_, settings, stop) => {
  const { vm, input, microphone, sent } = await setUp(settings);
  vm.choose('edit_only');
  await pass(2000);
  await stop(vm);
  vm.stop();
  await pass(ANSWER_MS / 2);
  vm.stop();
  // Escape cancels only while opening or recording. By now the answer is awaited or has arrived,
  // so the edit must survive.
  key('keydown', { key: 'Escape' });
  await pass(ANSWER_MS);
  expect([sent(), input.value, microphone.open, vm.phase]).toEqual([['this'], 'keep NEW', 0, 'idle']);
});

// The edit was asked for "this" at 5 to 9. If it has moved, it is found again. If it is gone, or
// stands in two other places, nothing is replaced and the words go in at 5: behind "keep " or
// behind "this,".
it.each([
  ['keep this too', 'keep NEW too'],
  ['do keep this', 'do keep NEW'],
  ['keep them', 'keep NEWthem'],
  ['this, keep this', 'this,NEW keep this'],
])('an edit replaces only what was heard of, though the text has become "%s"', async (typed, result) => {
  const { vm, input } = await setUp(TAP);
  vm.choose('edit_only');
  await pass(2000);
  vm.press();
  input.value = typed;
  await pass(1000);
  expect(input.value).toBe(result);
});

// Position 5 is still the start of a word in the first text, so the words go there. In the second
// it lies within "keep", as "do ke|ep", so they go to the caret at the end instead.
it.each([
  ['keep this too', 'keep NEWthis too'],
  ['do keep this', 'do keep thisNEW'],
])('dictated words split none that was typed meanwhile, as in "%s"', async (typed, result) => {
  const { vm, input } = await setUp(TAP);
  vm.press();
  await pass(2000);
  vm.press();
  Object.assign(input, { value: typed, selection: { from: typed.length, to: typed.length } });
  await pass(1000);
  expect(input.value).toBe(result);
});

it('waits for the end of a word that an input method composes', async () => {
  const { vm, input } = await setUp(TAP);
  vm.press();
  await pass(2000);
  vm.press();
  await pass(ANSWER_MS / 2);
  const texts: string[] = [];
  // The answer arrives during the first update and has to wait. An end alone isn't enough: 20 ms
  // later the next update begins, and the text must still be untouched. Only the 100 ms of quiet
  // after the last end let it in.
  for (const step of ['compositionupdate', 'compositionend', 'compositionupdate', 'compositionend']) {
    window.dispatchEvent(new Event(step));
    await pass(step === 'compositionupdate' ? ANSWER_MS : 20);
    texts.push(input.value);
  }
  await pass(100);
  expect([texts, input.value, vm.phase]).toEqual([Array(4).fill('keep this'), 'keep NEWthis', 'idle']);
});

it.each<[string, (vm: VoiceControlVM) => unknown]>([
  ['a cancel', (vm) => vm.cancel()],
  ['a change of space', () => enterSpace(`${ZERuv.shared.currentSpaceId}+`)],
  ['switching voice input off', () => voiceSettingsStore.set({ enabled: false })],
  ['the end of the control', (vm) => vm.didUnMount()],
])('%s releases the microphone and drops the text, at any moment', async (_, end) => {
  const { vm, input, microphone, said } = await setUp(TAP);
  // One moment for each phase: 50 ms is before the grant, 2000 is within the recording, and 60,200
  // is between the time limit at 60,100 and the answer at 60,300.
  for (const moment of [GRANT_MS / 2, 2000, 60_000 + GRANT_MS + ANSWER_MS / 2]) {
    // Each round needs a mounted control and voice input switched on, which the end of the round
    // before may have undone.
    vm.didUnMount();
    vm.didMount();
    voiceSettingsStore.set({ enabled: true });
    vm.press();
    await pass(moment);
    end(vm);
    await pass(1000);
    expect([microphone.open, vm.phase]).toEqual([0, 'idle']);
  }
  // Three grants in three rounds: in the first, the microphone is granted only after the end, and
  // must be closed even so.
  expect([microphone.opened, input.value, said]).toEqual([3, 'keep this', []]);
});

// Up to 500 ms the key only waits, so the first four never ask for the microphone. At 550 it has
// been asked for but not granted, and nothing is sent either. "Process" doesn't interrupt a hold,
// so that one records up to the time limit.
it.each<[string, number, () => unknown, number]>([
  ['a release', 400, () => key('keyup'), 0],
  ['a letter', 100, () => key('keydown', { key: 'H', code: 'KeyH' }), 0],
  ['a click', 100, () => window.dispatchEvent(new Event('pointerdown')), 0],
  ['leaving the window', 100, leaveWindow, 0],
  ['a release before the grant', 550, () => key('keyup'), 0],
  ['leaving the window before the grant', 550, leaveWindow, 0],
  ['an input method’s key', 100, () => key('keydown', { key: 'Process' }), 1],
])('a held key with %s after %i ms', async (_, after, happen, recordings) => {
  const { vm, sent, getUserMedia, onStarting } = await setUp(HOLD);
  key('keydown');
  await pass(after);
  happen();
  await pass(70_000);
  expect([sent().length, vm.isPreparing]).toEqual([recordings, false]);
  // The host hears of a start exactly as often as the microphone is asked for, so an abandoned
  // hold must not reach it.
  expect(onStarting).toHaveBeenCalledTimes(getUserMedia.mock.calls.length);
});

// A tap is stricter than a hold: "Process" leaves a hold alone but spoils a tap. A repeated
// keydown of the same key changes nothing.
it.each<[string, () => unknown, number]>([
  ['nothing else', () => key('keydown', { ...SHIFT, repeat: true }), 1],
  ['a capital letter', () => key('keydown', { key: 'H', code: 'KeyH' }), 0],
  ['a capital letter of an input method', () => key('keydown', { key: 'Process', code: 'KeyH' }), 0],
  ['the beginning of a composed word', () => key('keyup', { ...SHIFT, isComposing: true }), 0],
  ['the end of a composed word', () => key('keydown', { ...SHIFT, isComposing: true }), 0],
  ['the other Shift key', () => key('keydown', { key: 'Shift', code: 'ShiftLeft' }), 0],
  ['a letter that went down before it', () => key('keyup', { key: 'H', code: 'KeyH' }), 0],
  ['a click', () => window.dispatchEvent(new Event('pointerdown')), 0],
  ['a turn of the wheel', () => window.dispatchEvent(new Event('wheel')), 0],
  ['a switch to another window', leaveWindow, 0],
])('a tap of Shift with %s', async (_, happen, starts) => {
  const { getUserMedia } = await setUp(TAP);
  key('keydown');
  happen();
  expect(getUserMedia).not.toHaveBeenCalled();
  key('keyup');
  // The second release has no press before it, so it must neither start a recording nor count as
  // another tap.
  key('keyup');
  expect(getUserMedia).toHaveBeenCalledTimes(starts);
});

it('starts by key only with the focus, and never by AltGr or in a chord', async () => {
  const { vm, input, getUserMedia } = await setUp({ shortcutWindows: 'alt-right' });
  // `more` is spread last, so "AltGraph" takes the place of "Alt" while the code stays that of the
  // right key.
  for (const more of [{ key: 'AltGraph' }, { ctrlKey: true }, { repeat: true }])
    key('keydown', { key: 'Alt', code: 'AltRight', ...more });
  input.focused = false;
  key('keydown', { key: 'Alt', code: 'AltRight' });
  expect(getUserMedia).not.toHaveBeenCalled();
  input.focused = true;
  // Unlike Shift, the right Alt key starts when it goes down, so no release is needed here.
  key('keydown', { key: 'Alt', code: 'AltRight' });
  expect(getUserMedia).toHaveBeenCalledOnce();
  expect(vm.isPreparing).toBe(true);
});

// The blur comes before the grant, and a tapped start outlives it, since the question for the
// microphone takes the focus too. So it is the check of `document.hasFocus` at the start of the
// recording that has to cancel.
it('records nothing behind another window, when the tap was the start of a switch to it', async () => {
  const { sent, microphone } = await setUp({ shortcutWindows: 'alt-right' });
  key('keydown', { key: 'Alt', code: 'AltRight' });
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  leaveWindow();
  await pass(70_000);
  expect([sent(), microphone.open]).toEqual([[], 0]);
});

it('leaves Escape to a dialog that has opened since the start', async () => {
  const { vm } = await setUp(TAP);
  // Answers how to close the dialog again. The one opened before the start doesn't cover the
  // control, because the start remembers what was on top.
  const openDialog = () => stackDialog(document.createElement('dialog'));
  // As around a form's field.
  onTestFinished(openDialog());
  vm.press();
  await pass(2000);
  const close = openDialog();
  // Escape is pressed twice, first under the new dialog and then after it has closed. Only the
  // second may end the recording.
  const phases = [() => {}, close].map((happen) => {
    happen();
    key('keydown', { key: 'Escape' });
    return vm.phase;
  });
  expect(phases).toEqual(['recording', 'idle']);
});

// A composer would send the recording at this point; a form cancels it.
it('drops a form’s recording when the window is left', async () => {
  const { vm, sent, microphone } = await setUp(TAP, 'form');
  vm.press();
  await pass(2000);
  leaveWindow();
  await pass(1000);
  expect([sent(), microphone.open]).toEqual([[], 0]);
});

it.each([
  ['composer', 'NotFoundError', ['The microphone is unavailable']],
  ['composer', 'NotAllowedError', ['Allow microphone access to use voice input']],
  ['composer', 'AbortError', ['Voice input failed']],
  ['form', 'NotAllowedError', []],
] as const)('in a %s, %s says %j', async (place, name, expected) => {
  const { vm, getUserMedia, said } = await setUp(TAP, place);
  // The message is the same in each case, so only the error's name can decide what is said.
  getUserMedia.mockRejectedValue(new DOMException('Requested device not found', name));
  vm.press();
  await pass(0);
  expect([said, vm.phase]).toEqual([expected, 'idle']);
});

it('falls back to the default microphone, and sends no recording that is too large', async () => {
  const { vm, getUserMedia, said, sent } = await setUp({ microphoneDeviceId: 'usb' }, 'composer', { max_file_size: 2 });
  // Only the first request fails, the one for exactly "usb". The second gets the default
  // microphone, and the time limit then ends a recording of three bytes where two are allowed.
  getUserMedia.mockRejectedValueOnce(new DOMException('', 'OverconstrainedError'));
  vm.press();
  await pass(70_000);
  expect(getUserMedia.mock.calls).toEqual([[{ audio: { deviceId: { exact: 'usb' } } }], [{ audio: true }]]);
  expect([voiceSettingsStore.get().microphoneDeviceId, said, sent()]).toEqual(['', ['The recording is too large'], []]);
});

it('goes on when the space that it began in is announced again', async () => {
  const { vm, input } = await setUp(TAP);
  // A start takes up the last space without a word.
  ZERuv.shared.currentSpaceId = 'a';
  ZERuv.mittBus.emit('space-ready', { space_id: 'a', name: 'Acme', member_count: 1, max_users: 0, role: 0 });
  vm.press();
  await pass(2000);
  // The event is the same as for a real change, but the id is not new, so the recording must live
  // on.
  enterSpace('a');
  vm.press();
  await pass(1000);
  expect(input.value).toBe('keep NEWthis');
});

it('asks again only after a failure or in another space, and applies no space’s setting to the next', async () => {
  // Has to be in place before `setUp`, to catch the listener that the runtime adds.
  const listen = vi.spyOn(currentImRuntime().connectManager, 'addConnectStatusListener');
  const { vm } = await setUp(TAP);
  const agreed = { voice_input_enabled: 1, voice_feedback_on: 1 };
  const get = vi.mocked(ZERuv.apiClient.get).mockClear();
  // In order: a slow yes for "a", a failure for "b", a failure after the connection returns, and a
  // yes from then on.
  get.mockReturnValueOnce(later(100, agreed)).mockRejectedValueOnce(new Error()).mockRejectedValueOnce(new Error());
  get.mockResolvedValue(agreed);
  enterSpace('a');
  enterSpace('b');
  // The yes for "a" arrives when "b" is already current, and must not count there.
  await pass(200);
  listen.mock.lastCall?.[0](ConnectStatus.connected);
  await pass(0);
  expect([vm.runtime.allowsFeedback, get.mock.calls.length]).toEqual([false, 3]);

  // The last request failed, so the first of these chats asks again. The other 49 come while that
  // request is under way and must not add their own, which makes four in all.
  for (let chat = 0; chat < 50; chat++) vm.runtime.attach()();
  await pass(0);
  expect([vm.runtime.allowsFeedback, get.mock.calls.length]).toEqual([true, 4]);
});

it.each<[string, (vm: VoiceControlVM) => unknown]>([
  ['another chat opens', (vm) => vm.runtime.attach()()],
  ['the next dictation begins', (vm) => vm.press()],
])('hears that consent was taken back elsewhere when %s', async (_, happen) => {
  const { vm } = await setUp(TAP);
  const get = vi.mocked(ZERuv.apiClient.get).mockResolvedValue({ voice_input_enabled: 1, voice_feedback_on: 1 });
  enterSpace('a');
  // Long enough for the answer to be asked for afresh, where chats opened in quick succession
  // share one.
  await pass(300_000);
  get.mockImplementation(() => later(100, { voice_input_enabled: 1, voice_feedback_on: 0 }));
  happen(vm);
  // Read before the new answer is in: until then the old consent still stands, and 100 ms later it
  // is gone.
  const isAllowed = [vm.runtime.allowsFeedback];
  await pass(100);
  expect([...isAllowed, vm.runtime.allowsFeedback]).toEqual([true, false]);
});
