import { isDeepStrictEqual } from 'node:util';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { createRandom, type Random } from '../../conversation/testing/seededRandom';
import { Browser } from './Browser';
import { Line } from './Line';
import type { Program } from './Program';
import type * as PagePart from './pagePart';
import type * as ServicePart from './servicePart';
import { VirtualTime } from './VirtualTime';

export interface Programs {
  page: Program<typeof PagePart>;
  service: Program<typeof ServicePart>;
}

const STEPS_BETWEEN_CHECKS = 80;
/** Everything that was put off or lost is made up for by then. */
const CALM_MS = 45_000;
/** As long as it takes on a bad line to learn that one has been removed. */
const SHORTEST_ABSENCE_MS = 8000;
const { acme } = SAMPLE_SPACES;

const PEOPLE = ['ann', 'bo', 'chen', 'liming'];
/** Who begins, by browser. Ann has two windows. */
const BROWSERS = [['ann', 'ann'], ['chen'], ['bo']];

class Mismatch extends Error {}

/**
 * Some people and their windows use the real service for so many steps on a bad line. Every now and then the line is
 * good for a while, and then each window has to show what the service has recorded. The same seed gives the same round.
 * Answers how many messages were written.
 */
export async function playRound(programs: Programs, seed: number, steps: number): Promise<number> {
  const time = new VirtualTime();
  const random = createRandom(seed);
  const service = await programs.service.run(time, { console: silent }).playService();
  try {
    return await new Round(programs, time, random, service).play(steps);
  } finally {
    await service.close();
  }
}

const silent = Object.fromEntries(['log', 'info', 'debug', 'warn', 'error'].map((name) => [name, () => {}]));

interface Login {
  uid: string;
  token: string;
  browser: Browser;
}

interface Window extends Login {
  page: PagePart.Page;
  line: Line;
}

class Round {
  readonly #programs: Programs;
  readonly #time: VirtualTime;
  readonly #random: Random;
  readonly #service: ServicePart.PlayedService;
  readonly #weather = { isStormy: true };
  readonly #windows: Window[] = [];
  /** Those that have ended. */
  readonly #pages: Pick<PagePart.Page, 'uid' | 'written' | 'replaced'>[] = [];
  /** Who is out of Ann's group for a while. */
  readonly #removed = new Set<string>();
  /** Windows that will be opened again. */
  #closed = 0;
  /** Who has reloaded a window since the last check. */
  readonly #reloaded = new Set<string>();
  #texts = 0;

  constructor(programs: Programs, time: VirtualTime, random: Random, service: ServicePart.PlayedService) {
    this.#programs = programs;
    this.#time = time;
    this.#random = random;
    this.#service = service;
  }

  async play(steps: number): Promise<number> {
    for (const [uid = '', ...others] of BROWSERS) {
      const login = { uid, token: this.#service.signIn(uid), browser: new Browser(this.#time, this.#random) };
      for (const _ of [uid, ...others]) this.#windows.push(this.#openWindow(login, acme));
    }
    await this.#time.pass(5000);

    for (let count = 1; count <= steps; count++) {
      this.#weather.isStormy = true;
      const window = this.#random.pick(this.#windows);
      if (window) this.#step(window);
      await this.#time.pass(this.#random.below(this.#random.chance(0.1) ? 3000 : 60));
      if (count % STEPS_BETWEEN_CHECKS === 0) await this.#check(`after ${count} steps`);
    }
    await this.#untilAllAreBack();
    for (const { page } of this.#windows) this.#pages.push(page);
    this.#checkWritten();
    return this.#pages.reduce((sum, { written }) => sum + written.length, 0);
  }

  #openWindow(login: Login, spaceId: string): Window {
    const { uid, token, browser } = login;
    const line = new Line(this.#time, this.#random, this.#service, this.#weather);
    const page = this.#programs.page.run(line.clock, { ...browser.globalsOf(line), console: silent }).openPage({
      uid,
      token,
      spaceId,
      random: this.#random,
      newText: () => `#${++this.#texts}`,
      others: PEOPLE.filter((other) => other !== uid),
      isAlone: () => this.#windows.filter((window) => window.uid === uid).length === 1,
    });
    return { uid, token, browser, page, line };
  }

  #step(window: Window): void {
    const { page, line } = window;
    const steps: [weight: number, step: () => unknown][] = [
      [400, () => page.step().catch(() => {})],
      [8, () => line.cut()],
      [2, () => line.goDown()],
      [1, () => this.#fallAsleep(window.browser)],
      [2, () => this.#reload(window)],
      [2, () => this.#closeForAWhile(window)],
      [1, () => this.#signInAsAnother(window.browser)],
      [3, () => this.#removeForAWhile(this.#random.pick(['bo', 'chen', 'liming']) ?? '')],
      [6, () => page.switchSpace(this.#random.pick(this.#service.spacesOf(page.uid)) ?? acme)],
    ];
    if (!line.isAsleep) this.#random.weighted(steps)?.();
  }

  #windowsOf(browser: Browser): Window[] {
    return this.#windows.filter((window) => window.browser === browser);
  }

  /** A computer with all its windows. */
  #fallAsleep(browser: Browser): void {
    // A window that is closed for a while waits until the one beside it has done its deletion.
    if (this.#windowsOf(browser).some(({ page }) => page.isDeleting)) return;
    for (const { line } of this.#windowsOf(browser)) line.sleep();
  }

  #removeForAWhile(uid: string): void {
    if (this.#removed.has(uid)) return;
    this.#removed.add(uid);
    this.#service.changeMembership(uid, false);
    this.#time.after(SHORTEST_ABSENCE_MS + this.#random.below(5000), () => {
      this.#removed.delete(uid);
      this.#service.changeMembership(uid, true);
    });
  }

  async #untilAllAreBack(): Promise<void> {
    while (this.#removed.size + this.#closed > 0) await this.#time.pass(1000);
  }

  #reload(window: Window): void {
    const { page } = window;
    page.hide();
    this.#replace(window, window, page.spaceId);
  }

  /** What it hasn't sent is left to the user's other one. */
  #closeForAWhile(window: Window): void {
    const { page, browser } = window;
    if (this.#windowsOf(browser).length < 2) return;
    page.hide();
    this.#end(window);
    this.#windows.splice(this.#windows.indexOf(window), 1);
    this.#closed++;
    const openAgain = () => {
      const [beside] = this.#windowsOf(browser);
      if (!beside || beside.page.isDeleting) return void this.#time.after(1000, openAgain);
      this.#closed--;
      this.#windows.push(this.#openWindow(beside, beside.page.spaceId));
    };
    this.#time.after(this.#random.below(10_000), openAgain);
  }

  /** All windows of a browser share a login, and end with it. So does what a closed one has left. */
  #signInAsAnother(browser: Browser): void {
    if (this.#closed > 0) return;
    const windows = this.#windowsOf(browser);
    const isBusy = (person: string) => this.#windows.some(({ uid, page }) => uid === person && page.isDeleting);
    const uid = this.#random.pick(PEOPLE.filter((person) => !isBusy(person))) ?? '';
    const login = { uid, token: this.#service.signIn(uid), browser };
    for (const { page } of windows) page.signOut();
    for (const window of windows) this.#replace(window, login, acme);
  }

  #replace(window: Window, login: Login, spaceId: string): void {
    this.#end(window);
    Object.assign(window, this.#openWindow(login, spaceId));
  }

  #end({ page, line, browser }: Window): void {
    this.#reloaded.add(page.uid);
    this.#pages.push({ uid: page.uid, written: page.written, replaced: page.replaced });
    line.leave();
    browser.forget(line);
  }

  async #check(when: string): Promise<void> {
    await this.#untilAllAreBack();
    this.#weather.isStormy = false;
    const wakesSleepers = this.#random.chance(0.5);
    const windows = this.#windows.filter(({ line }) => wakesSleepers || !line.isAsleep);
    for (const { line } of windows) line.restore();
    await this.#time.pass(1000);
    for (const { page } of windows) page.wakeUp();
    await this.#time.pass(CALM_MS);
    for (const [index, { page }] of windows.entries()) {
      const where = `${when}, window ${index} of ${page.uid}`;
      this.#expectSame(`${where}: unsettled`, page.unsettled(), {
        sending: 0,
        loading: false,
        loadFailed: false,
        list: 'ready',
      });
      this.#checkRows(where, page);
      // Where it still knows the chat, it shows the same before it has asked.
      page.goBack();
      if (!page.isOpening) this.#checkRows(`${where}, going back`, page);
    }
    // A chat that is being read is ahead of the service, which is told at the end.
    for (const { page } of windows) page.close();
    // The last word of a page that has ended may be lost, and then the user's other windows learn with their next sync.
    for (const { page } of windows) if (this.#reloaded.has(page.uid)) page.refreshList();
    this.#reloaded.clear();
    await this.#time.pass(3000);
    for (const [index, { page }] of windows.entries()) {
      const record = this.#service.conversations(page.uid, page.spaceId).conversations;
      const mentions = this.#service.mentions(page.uid);
      this.#expectSame(`${when}, window ${index} of ${page.uid}: list`, ...page.listBeside(record, mentions));
      page.openSome();
    }
    if (this.#service.faults.length > 0) throw new Mismatch(`${when}: the service logged ${this.#service.faults}`);
  }

  /**
   * What somebody has written is stored once, in their name and in the order of each page, or is still there to be sent
   * again.
   */
  #checkWritten(): void {
    const failed = this.#windows.flatMap(({ page }) => page.failed().map(({ clientMsgNo }) => clientMsgNo));
    const notStored = new Set([...failed, ...this.#pages.flatMap(({ replaced }) => replaced)]);
    const writers = this.#service.writers();
    for (const { uid, written } of this.#pages) {
      const taken = written.filter(({ clientMsgNo }) => ![uid, undefined].includes(writers.get(clientMsgNo)));
      this.#expectSame(`what ${uid} wrote and somebody else has sent`, taken, []);
      const kept = written.filter(({ isUpload, clientMsgNo }) => !isUpload && !notStored.has(clientMsgNo));
      for (const key of new Set(kept.map(({ channelKey }) => channelKey))) {
        const numbers = kept.flatMap(({ channelKey, clientMsgNo }) => (channelKey === key ? clientMsgNo : []));
        const [type, id = ''] = key.split('@');
        const record = this.#service.storedNumbers(uid, { id, type: Number(type) });
        const stored = record.filter((clientMsgNo) => numbers.includes(clientMsgNo));
        this.#expectSame(`what ${uid} wrote in ${key}`, stored, numbers);
      }
    }
  }

  #checkRows(where: string, page: PagePart.Page): void {
    const stretch = page.shownStretch();
    if (!stretch) return;
    const { channel, from, upTo } = stretch;
    const record = this.#service.history(page.uid, channel, from).filter(({ message_seq }) => message_seq <= upTo);
    this.#expectSame(`${where}, ${JSON.stringify(channel)}`, ...page.rowsBeside(record));
    // Those are the last ones, beyond the pages that are still to be loaded.
    if (upTo < Number.POSITIVE_INFINITY) return;
    const failed = page.failed().flatMap(({ isInOpenChat, clientMsgNo }) => (isInOpenChat ? clientMsgNo : []));
    this.#expectSame(`${where}: failed`, page.unsentRows().sort(), failed.sort());
  }

  #expectSame(what: string, actual: object, expected: object): void {
    if (isDeepStrictEqual(actual, expected)) return;
    throw new Mismatch(`${what}\n${differences(actual, expected).join('\n')}`);
  }
}

/** The entries that only one side has. */
function differences(actual: object, expected: object): string[] {
  const linesOf = (value: object) =>
    Array.isArray(value) ? value.map(String) : Object.entries(value).map(([key, each]) => `${key}: ${each}`);
  const [is, shouldBe] = [linesOf(actual), linesOf(expected)];
  const only = (lines: string[], others: string[], sign: string) =>
    lines.filter((line) => !others.includes(line)).map((line) => `${sign} ${line}`);
  const all = [...only(is, shouldBe, 'shows'), ...only(shouldBe, is, 'lacks')];
  return all.length > 0 ? all.slice(0, 30) : ['in another order', ...is.slice(-30)];
}
