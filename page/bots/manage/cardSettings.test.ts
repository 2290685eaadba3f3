/*
 * Checks how the card settings model orders loads, writes and resets that overlap, and how rows
 * and errors are derived from raw replies. Requests are held until a test answers or fails them by
 * index, so a test decides which reply comes first. Most expectations read either the switches as
 * shown or the item lists that were sent.
 */
import { expect, it, vi } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { heldRequests } from '../testing/heldRequests';
import { BotCardSettingsVM } from './BotCardSettingsVM';
import { classifyBotSettingError, writeErrorMessage } from './settingErrors';
import { buildRows, indexSettingItems } from './settingRows';

/**
 * The rows come in this order, and so do the values that switches() returns.
 */
const [REASONING, DISPLAY, INTERACTION] = ['bot.reasoning_enabled', 'bot.display_enabled', 'bot.interaction_enabled'];

/**
 * Four settings that are on by default, with changes merged in by key. The first is the master,
 * which yields no row of its own, so three switches remain.
 */
function settings(changes: Record<string, JsonObject> = {}): JsonObject[] {
  const keys = ['bot.card_enabled', REASONING, DISPLAY, INTERACTION];
  return keys.map((key) => ({
    key,
    type: 'bool',
    value: null,
    effective_value: true,
    source: 'default',
    ...changes[key],
  }));
}

async function loaded(list = settings()) {
  const [loads, puts, deletes] = [heldRequests<JsonObject[]>(), heldRequests(), heldRequests()];
  const service = { listSettings: loads.request, putSettings: puts.request, deleteSetting: deletes.request };
  const vm = new BotCardSettingsVM('pilot', service, 0);
  vm.reload();
  await loads.answer(0, list);
  // The awaited promise gives work deferred by a microtask its turn, so a write can leave before
  // the next press.
  const press = async (key: string, value: boolean) => {
    vm.toggle(key, value);
    await Promise.resolve();
  };
  const switches = () => vm.snapshot().rows.map(({ checked }) => checked);
  return { vm, loads, puts, deletes, press, switches, sent: () => puts.calls.map(([, items]) => items) };
}

// The first press is sent at once and the next three wait behind it. They leave as a single write
// holding the last value for each key: display false, reasoning true. INTERACTION is pressed while
// that second write runs.
it('gathers the changes behind a running write into one, and a failure takes back only what is unconfirmed', async () => {
  const { vm, puts, press, switches, sent } = await loaded();
  await press(REASONING, false);
  await press(DISPLAY, true);
  await press(REASONING, true);
  await press(DISPLAY, false);
  await puts.answer(0);
  await press(INTERACTION, false);
  expect(switches()).toEqual([true, false, false]);

  await puts.fail(1, { status: 400 });
  expect(sent()).toEqual([
    [{ key: REASONING, value: false }],
    [
      { key: DISPLAY, value: false },
      { key: REASONING, value: true },
    ],
  ]);
  // Reasoning falls back to false, which the first write had confirmed, and display to its loaded
  // true. The waiting interaction change is given up as well: no third write was sent.
  expect(switches()).toEqual([false, true, true]);
  expect(vm.snapshot().rows.some(({ pending }) => pending)).toBe(false);
});

// A 503 and the store_failed code, even under status 400, earn a second try; a 429 or a network
// error does not. A wait of 2.5 is rounded up to 3 seconds, and a wait of 0 gives the text without
// a number.
it.each([
  [{ status: 503 }, 2, 'Service temporarily unavailable, please retry later'],
  [{ status: 400, code: 'err.server.robot.store_failed' }, 2, 'Service temporarily unavailable, please retry later'],
  [{ status: 429, details: { retry_after: '2.5' } }, 1, 'Too many requests, please retry in 3s'],
  [{ status: 429, details: { retry_after: 0 } }, 1, 'Too many requests, please try again shortly'],
  [{ code: 'ERR_NETWORK' }, 1, 'Could not save, please try again'],
])('a write that fails with %j is tried %i times', async (error, tries, message) => {
  const putSettings = vi.fn().mockRejectedValue(error);
  const vm = new BotCardSettingsVM(
    'pilot',
    { listSettings: async () => settings(), putSettings, deleteSetting: vi.fn() },
    0,
  );
  vm.reload();
  await expect.poll(() => vm.hasData).toBe(true);
  vm.toggle(DISPLAY, false);
  await expect.poll(() => vm.writeError && writeErrorMessage(vm.writeError)).toBe(message);
  // Counted only once the alert is up, so that a second try has had time to happen.
  expect(putSettings).toHaveBeenCalledTimes(tries);
});

// The load starts during the write and is answered after it, still saying that display is on.
// Taking it would undo a confirmed change; loading must end all the same.
it('drops a load that a write has overtaken', async () => {
  const { vm, loads, puts, press, switches } = await loaded();
  await press(DISPLAY, false);
  vm.reload();
  await puts.answer(0);
  await loads.answer(1, settings());
  expect([switches(), vm.loading]).toEqual([[true, false, true], false]);
});

// The first put carries reasoning alone, and display waits. The load then marks display as not
// editable: its change stays visible until the put is answered, then gives way to the loaded true
// without a second put.
it('keeps unconfirmed changes over a load, but does not send one whose setting the load has locked', async () => {
  const { vm, loads, puts, press, switches, sent } = await loaded();
  await press(REASONING, false);
  await press(DISPLAY, false);
  vm.reload();
  await loads.answer(1, settings({ [DISPLAY]: { editable: false } }));
  expect(switches()).toEqual([false, false, true]);
  await puts.answer(0);
  expect([switches(), sent().length]).toEqual([[false, true, true], 1]);
});

// Load 1 was already running when the write failed, so its success says nothing about that
// failure. Only load 2, asked for afterwards, clears the alert.
it('keeps the alert of a write that failed during a load, until a later load', async () => {
  const { vm, loads, puts, press } = await loaded();
  await press(DISPLAY, false);
  vm.reload();
  await puts.fail(0, { status: 403 });
  await loads.answer(1, settings());
  expect(vm.writeError?.kind).toBe('forbidden');
  vm.reload();
  await loads.answer(2, settings());
  expect(vm.writeError).toBeUndefined();
});

// A delete doesn't tell the new value, so a load has to follow it. Until load 1 is answered
// nothing is sent; then only reasoning goes out. The press on the setting under reset is dropped,
// and its row shows the default, true.
it('holds later writes back until a reset has learnt the default', async () => {
  const own = { value: false, effective_value: false, source: 'bot' };
  const { vm, loads, deletes, press, sent } = await loaded(settings({ [DISPLAY]: own }));
  vm.resetToDefault(DISPLAY);
  await press(DISPLAY, true);
  await press(REASONING, false);
  await deletes.answer(0);
  expect(sent()).toEqual([]);
  await loads.answer(1, settings());
  expect(sent()).toEqual([[{ key: REASONING, value: false }]]);
  expect(vm.snapshot().rows[1]).toMatchObject({ checked: true, resettable: false, disabled: false });
});

// toMatchObject also compares array lengths, so the last case expects exactly one row: an int
// setting and a non-boolean effective value are both left out. An unreadable master, 0 here,
// doesn't count as off. Interaction asks for display only where display is known to be off.
it.each([
  ['master off', { 'bot.card_enabled': { effective_value: false } }, Array(3).fill({ checked: false, disabled: true })],
  ['master unreadable', { 'bot.card_enabled': { effective_value: 0 } }, Array(3).fill({ checked: true })],
  ['display off', { [DISPLAY]: { effective_value: false } }, [{}, { needsDisplay: false }, { needsDisplay: true }]],
  ['no switches', { [REASONING]: { type: 'int' }, [DISPLAY]: { effective_value: 0 } }, [{ needsDisplay: false }]],
])('builds the rows: %s', (_name, changes, rows) => {
  expect(buildRows(indexSettingItems(settings(changes)), new Set(), new Set()).rows).toMatchObject(rows);
});

// The code decides before the status: a 404 has three outcomes depending on its code, and a 500
// with request_invalid is still 'invalid'.
it.each([
  [{ status: 404, code: 'err.server.robot.not_found' }, 'unsupported'],
  [{ status: 404 }, 'backendMissing'],
  [{ status: 404, code: 'err.server.path.not_found' }, 'unknown'],
  [{ status: 500, code: 'err.server.robot.request_invalid' }, 'invalid'],
])('takes %j for %s', (error, kind) => {
  expect(classifyBotSettingError(error).kind).toBe(kind);
});
