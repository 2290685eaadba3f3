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
const { acme, blueLab } = SAMPLE_SPACES;

/** Two windows of Ann's, and the two others with whom she shares most chats. */
const PEOPLE = ['ann', 'ann', 'chen', 'bo'];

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

interface Window {
  page: PagePart.Page;
  line: Line;
  browser: Browser;
  token: string;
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
    const browsers = new Map<string, { browser: Browser; token: string }>();
    for (const uid of PEOPLE) {
      const known = browsers.get(uid) ?? {
        browser: new Browser(this.#time, this.#random),
        token: this.#service.signIn(uid),
      };
      browsers.set(uid, known);
      this.#windows.push(this.#openWindow({ uid, spaceId: acme, ...known }));
    }
    await this.#time.pass(5000);

    for (let count = 1; count <= steps; count++) {
      this.#weather.isStormy = true;
      const window = this.#random.pick(this.#windows);
      if (window) this.#step(window);
      await this.#time.pass(this.#random.below(this.#random.chance(0.1) ? 3000 : 60));
      if (count % STEPS_BETWEEN_CHECKS === 0) await this.#check(`after ${count} steps`);
    }
    for (const { page } of this.#windows) this.#pages.push(page);
    this.#checkWritten();
    return this.#pages.reduce((sum, { written }) => sum + written.length, 0);
  }

  #openWindow({ uid, spaceId, browser, token }: { uid: string; spaceId: string; browser: Browser; token: string }) {
    const line = new Line(this.#time, this.#random, this.#service, this.#weather);
    const page = this.#programs.page.run(line.clock, { ...browser.globalsOf(line), console: silent }).openPage({
      uid,
      token,
      spaceId,
      random: this.#random,
      newText: () => `#${++this.#texts}`,
    });
    return { page, line, browser, token };
  }

  #step(window: Window): void {
    const { page, line } = window;
    const steps: [weight: number, step: () => unknown][] = [
      [200, () => page.step().catch(() => {})],
      [4, () => line.cut()],
      [1, () => line.goDown()],
      [1, () => this.#reload(window)],
      // Bo is in one of them only.
      [2, () => page.uid !== 'bo' && page.switchSpace(page.spaceId === acme ? blueLab : acme)],
    ];
    this.#random.weighted(steps)?.();
  }

  #reload(window: Window): void {
    const { page, line, browser } = window;
    this.#reloaded.add(page.uid);
    this.#pages.push({ uid: page.uid, written: page.written, replaced: page.replaced });
    page.hide();
    line.leave();
    browser.forget(line);
    Object.assign(window, this.#openWindow({ ...window, uid: page.uid, spaceId: page.spaceId }));
  }

  async #check(when: string): Promise<void> {
    this.#weather.isStormy = false;
    for (const { line } of this.#windows) line.restore();
    await this.#time.pass(1000);
    for (const { page } of this.#windows) page.wakeUp();
    await this.#time.pass(CALM_MS);
    for (const [index, { page }] of this.#windows.entries()) {
      const where = `${when}, window ${index} of ${page.uid}`;
      this.#expectSame(`${where}: unsettled`, page.unsettled(), {
        sending: 0,
        loading: false,
        loadFailed: false,
        list: 'ready',
      });
      this.#checkRows(where, page);
    }
    // A chat that is being read is ahead of the service, which is told at the end.
    for (const { page } of this.#windows) page.close();
    // The last word of a page that has ended may be lost, and then the user's other windows learn with their next sync.
    for (const { page } of this.#windows) if (this.#reloaded.has(page.uid)) page.refreshList();
    this.#reloaded.clear();
    await this.#time.pass(3000);
    for (const [index, { page }] of this.#windows.entries()) {
      const record = this.#service.conversations(page.uid, page.spaceId).conversations;
      this.#expectSame(`${when}, window ${index} of ${page.uid}: list`, ...page.listBeside(record));
      page.openSome();
    }
    this.#random.pick(this.#windows)?.page.hideSome();
    await this.#time.pass(1000);
    if (this.#service.faults.length > 0) throw new Mismatch(`${when}: the service logged ${this.#service.faults}`);
  }

  /** What somebody has written is stored once, in the order of each page, or is still there to be sent again. */
  #checkWritten(): void {
    const failed = this.#windows.flatMap(({ page }) => page.failed().map(({ clientMsgNo }) => clientMsgNo));
    const notStored = new Set([...failed, ...this.#pages.flatMap(({ replaced }) => replaced)]);
    for (const { uid, written } of this.#pages) {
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
