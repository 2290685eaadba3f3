/*
 * Checks the onboarding from outside, by role, text, stored flag and tracked events, while fake
 * timers drive each stage. The cases follow the path of a user: whether the main window is held
 * back, the intro with its timings, a failing view transition, then the chapters. Many waits stop
 * one millisecond short of a change and then step over it, which pins the exact duration. A change
 * to a timing in the views therefore has to be repeated here.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { StrictMode } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { i18n } from '@/framework/text/i18n';
import { defaultOnboardingConfig, type OnboardingConfig } from './config';
import { LazyOnboarding } from './LazyOnboarding';
import { Onboarding, type OnboardingProps } from './Onboarding';
import { ONBOARDING_SEEN_STORAGE_KEY, shouldGateMainOnboarding } from './seen';

/**
 * The onboarding as opened on request: shown even if already seen, and without the intro.
 */
const GUIDE = { forceVisible: true, skipIntro: true };

function show(props: OnboardingProps = {}) {
  const onDismiss = vi.fn();
  const track = vi.fn();
  // StrictMode runs effects twice on mounting, so the exact event lists below also prove that
  // nothing is reported double.
  render(<Onboarding onDismiss={onDismiss} tracker={{ track }} {...props} />, { wrapper: StrictMode });
  // The calls array is live: events taken here also holds what is tracked later in the test.
  return { onDismiss, events: track.mock.calls };
}

/**
 * A shallow merge: a given sections or links replaces the default as a whole.
 */
const configWith = (changes: Partial<OnboardingConfig>) => ({ ...defaultOnboardingConfig, ...changes });
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const press = (name: string | RegExp) => fireEvent.click(button(name));
/**
 * The async variant lets promises settle between timers, and act flushes the renders they cause.
 */
const wait = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds));
const intro = () => screen.queryByRole('dialog', { name: 'Suilan onboarding introduction' });
const firstChapter = () => screen.queryByRole('dialog', { name: 'How Suilan organizes work' });
const seen = () => localStorage.getItem(ONBOARDING_SEEN_STORAGE_KEY);

async function goToMeaning(): Promise<void> {
  press('Start exploring');
  await wait(280);
}

function Broken(): never {
  throw new Error('broken');
}

beforeEach(() => void vi.useFakeTimers());
// One test sets "?intro=1", which would otherwise force the intro in later ones.
afterEach(() => history.replaceState(null, '', '/'));

describe('the gate', () => {
  // The order matters: the guide has to leave the gate as it was before the plain run closes it.
  it('closes as soon as the onboarding has appeared, but not for a guide that was asked for', () => {
    show(GUIDE);
    expect(shouldGateMainOnboarding()).toBe(true);
    show();
    expect(shouldGateMainOnboarding()).toBe(false);
  });

  it('stays closed where the flag could never be stored', () => {
    // The getter itself throws, as it does in a browser that blocks storage, so even touching
    // localStorage fails.
    vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => {
      throw new DOMException('denied', 'SecurityError');
    });
    expect(shouldGateMainOnboarding()).toBe(false);
  });

  // The last column says whether the seen flag is stored beforehand. The second row shows that a
  // disabled onboarding stays away even when forced.
  it.each<[string, OnboardingProps, boolean]>([
    ['was seen meanwhile', {}, true],
    ['is disabled', { config: configWith({ enabled: false }), forceVisible: true }, false],
    ['has no chapters', { config: configWith({ sections: [] }) }, false],
  ])('frees the main window when the onboarding %s', (_, props, wasSeen) => {
    if (wasSeen) localStorage.setItem(ONBOARDING_SEEN_STORAGE_KEY, 'seen');
    const { onDismiss } = show(props);
    expect(screen.queryByRole('dialog')).toBeNull();
    // Not counted, because under StrictMode the layout effect that dismisses runs twice.
    expect(onDismiss).toHaveBeenCalled();
  });

  it.each([
    ['download fails', () => Promise.reject(new Error('offline'))],
    ['download hangs', () => new Promise<never>(() => {})],
    ['view throws', async () => ({ Onboarding: Broken })],
  ])('frees the main window when the %s, and tries again at the next start', async (_, load) => {
    const onDismiss = vi.fn();
    render(<LazyOnboarding load={load} onDismiss={onDismiss} />);
    // As long as the download limit, which the hanging case needs. For the other two it shows that
    // no second dismissal follows from the timer.
    await wait(8000);
    expect(onDismiss).toHaveBeenCalledOnce();
    expect(seen()).toBeNull();
  });

  // The first view renders no intro, so the second can be added to the same document without
  // confusing the query.
  it('plays a disabled intro for "?intro=1", unless the host skips it', () => {
    history.replaceState(null, '', '/?intro=1');
    const config = configWith({ intro: { enabled: false } });
    show({ config, ...GUIDE });
    expect(intro()).toBeNull();
    show({ config });
    expect(intro()).not.toBeNull();
  });
});

describe('the intro, in a document without view transitions', () => {
  it('plays its three lines and hands over by itself', async () => {
    show();
    await goToMeaning();
    press('Enter guide');
    // The button goes after 820 ms: still inside that time at 819, past it one millisecond later.
    await wait(819);
    expect(screen.queryByRole('button', { name: 'Enter guide' })).toBeNull();
    await wait(1);

    // How long each line stays, in milliseconds, 7200 together. Each is looked for one millisecond
    // before its end.
    const lines = { 'Humans bring taste': 2150, 'AI executes': 2150, 'This is Suilan': 2900 };
    for (const [line, duration] of Object.entries(lines)) {
      await wait(duration - 1);
      expect(screen.getByText(line)).toBeInTheDocument();
      await wait(1);
    }
    expect(button('Enter guide')).toHaveFocus();
    expect(intro()).toHaveClass('is-leaving');
    await wait(620);
    expect(firstChapter()).not.toBeNull();
    // The focus moves one step after the panel has become visible.
    await wait(1);
    expect(button('01 Organization')).toHaveFocus();
  });

  it('gives a picked word its full time', async () => {
    show();
    await goToMeaning();
    // Time already spent on the current word must not count: the picked one stays 2270 ms from the
    // press, then the next follows.
    await wait(2000);
    press('Open');
    await wait(2269);
    expect(screen.getByText(/^Open · The source/)).toBeInTheDocument();
    await wait(1);
    expect(screen.getByText(/^Zeal · /)).toBeInTheDocument();
  });

  it('ends for good when skipped between two stages', async () => {
    const { onDismiss, events } = show();
    await goToMeaning();
    press('Enter guide');
    press(/^Skip/);
    press(/^Skip/);
    await wait(620);
    expect(onDismiss).toHaveBeenCalledOnce();
    // Long enough for a forgotten timer of the interrupted stages to bring a dialog back or
    // dismiss again.
    await wait(10_000);
    expect(screen.queryByRole('dialog')).toBeNull();
    expect(events).toEqual([['onboarding_started']]);
  });
});

describe('a view transition that goes wrong', () => {
  // The two ways to fail: startViewTransition throws at once without running the update, or the
  // update runs and the promises reject afterwards.
  const throws = () => {
    throw new Error('not now');
  };
  const fails = (update: () => void) => {
    const finished = Promise.resolve().then(update).then(throws);
    return { ready: finished, finished };
  };
  // The tests put the function on the document themselves, and the other suites count on its
  // absence.
  afterEach(() => void Reflect.deleteProperty(document, 'startViewTransition'));

  it.each([throws, fails])('still ends in the main window and leaves nothing behind (%#)', async (start) => {
    Object.assign(document, { startViewTransition: start });
    const { onDismiss } = show();
    press(/^Skip/);
    await wait(620);
    expect(onDismiss).toHaveBeenCalledOnce();
    expect(document.documentElement).not.toHaveAttribute('data-zuno-onboarding-vt');
    expect(document.documentElement.style.cssText).not.toContain('onboarding');
  });
});

describe('the chapters', () => {
  it('reports what was read, and a close before the end', async () => {
    const { events, onDismiss } = show({
      ...GUIDE,
      config: configWith({ sections: defaultOnboardingConfig.sections.slice(0, 2) }),
    });
    await wait(500);
    press('02 Threads');
    // Choosing the chapter that is already open adds no event.
    press('02 Threads');
    await wait(30);
    press('01 Organization');
    press('Close onboarding');

    // The durations are the waits above: 500 ms on the first chapter, 30 on the second, 0 on the
    // return. With only two sections, the second one completes the set, and going back does not
    // report that again.
    expect(events).toEqual([
      ['onboarding_started'],
      ['onboarding_chapter_viewed', { chapter_id: 'workspace' }],
      ['onboarding_chapter', { chapter_id: 'workspace', outcome: 'completed', duration_ms: 500 }],
      ['onboarding_chapter_viewed', { chapter_id: 'subspaces' }],
      ['onboarding_all_viewed'],
      ['onboarding_chapter', { chapter_id: 'subspaces', outcome: 'completed', duration_ms: 30 }],
      ['onboarding_chapter_viewed', { chapter_id: 'workspace' }],
      ['onboarding_chapter', { chapter_id: 'workspace', outcome: 'exited', duration_ms: 0 }],
      ['onboarding_closed'],
    ]);
    // Leaving early still stores the flag.
    expect([seen(), onDismiss.mock.calls.length]).toEqual(['seen', 1]);
  });

  it.each(['Finish', 'Close onboarding'])('celebrates once after "%s" on the last chapter', async (name) => {
    const { events, onDismiss } = show(GUIDE);
    press('08 Create your Bot');
    press(name);
    // A further press during the celebration must neither restart it nor dismiss twice.
    press('Close onboarding');
    await wait(1179);
    expect(screen.getByRole('status')).toHaveTextContent('Completed');
    expect(button('Completed')).toBeDisabled();
    await wait(1);
    expect(onDismiss).toHaveBeenCalledOnce();
    // The duration is 0 despite the 1180 ms of celebration, because reading time ends with the
    // finish. No onboarding_closed follows either.
    expect(events.at(-1)).toEqual([
      'onboarding_chapter',
      { chapter_id: 'create-bot', outcome: 'completed', duration_ms: 0 },
    ]);
  });

  it('keeps the chapter when the locale changes, and shows only the links that have an address', () => {
    const links = { aboutCorvelleUrl: { enUS: 'https://maker.example/en', zhCN: 'https://maker.example/zh' } };
    show({ ...GUIDE, config: configWith({ links }) });
    press('07 Extension');
    // getByRole throws on more than one match, so this also proves that the link without an
    // address is left out.
    expect(screen.getByRole('link')).toHaveAttribute('href', 'https://maker.example/en');

    act(() => void i18n.setLocale('zh-CN'));
    // The label is translated while the mark stays, since the selection is held by id.
    expect(button('07 浏览器插件')).toHaveAttribute('aria-current', 'step');
    expect(screen.getByRole('link', { name: '关于澄枢' })).toHaveAttribute('href', 'https://maker.example/zh');
  });
});
