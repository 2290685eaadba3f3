/*
 * Measures the summaries from end to end: the list, the workbench, a long text when opened and
 * while it is written, the chat selector, and the parser of the event stream. The first four share
 * one page and one service, so what one leaves behind is there for the next. The 10,000 chats are
 * added after that page is closed, and the selector gets a new one. The parser runs in this
 * process and needs no browser. Times in the page are taken by functions that run there, or by
 * helpers that are given the page.
 */
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { saveFinishedTask } from '@service/summary/creation';
import { tell } from '@service/summary/eventStreams';
import { TaskStatus, tasks } from '@service/summary/tasks';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { readEventBlocks } from '@/summary/service/eventLines';
import { toStreamEvent } from '@/summary/service/streams';
import { dist } from '../../scripts/lib/build.js';
import { start } from '../chat/steps';
import { asUser, openTask, orderSummary } from '../summary/detailSteps';
import { card, openList } from '../summary/listSteps';
import { composer, openWorkbench, openWorkbenchBeside, say, talk, turns } from '../summary/workbenchSteps';
import { launchBrowser } from '../support/browser';
import { profileOptions, type Service } from '../support/profile';
import { button, menu, press } from '../support/steps';
import { searchMs } from './forwardAndAlerts';
import { countDrawnAgain, keyMs, longestTaskDuring } from './mainThread';
import { type BenchRow, medianOf } from './table';

const RUNS = 5;
const TASKS = 10_000;
const LOADED_TASKS = 500;
const POLL_MS = 2000;
const TURNS = 100;
const CHATS = 10_000;
const STREAM_BYTES = 5 * 1024 * 1024;
const CHUNK_BYTES = 1024;
const EVENTS_A_SECOND = 50;

/** 30,000 characters with a badge in each sentence. */
const SENTENCES = Array.from({ length: 300 }, (_, index) => {
  // A heading stands before sentences 1, 31, 61 and so on, which makes ten parts.
  const heading = index % 30 === 0 ? `\n## Part ${index / 30 + 1}\n\n` : '';
  // The number in brackets starts at 1 and has to match the `index` of a citation in
  // `measureText`.
  return `${heading}- The **group** has agreed on what comes next, and two of them will see to it by Friday. [${index + 1}]\n`;
});

async function measureList(page: Page, service: Service): Promise<BenchRow[]> {
  await service.summaryTasks({ uid: 'ann', count: TASKS });
  const opening = await medianOf(RUNS, async () => {
    await start(page);
    // Waits for the requests of the start to end, so that they don't slow the click that is timed.
    await page.waitForLoadState('networkidle');
    return menu(page, 'AI Summary').evaluate(async (entry: HTMLElement) => {
      const clicked = performance.now();
      entry.click();
      while (!document.querySelector('.vz-summary-task')) await new Promise(requestAnimationFrame);
      return performance.now() - clicked;
    });
  });

  // Created after the openings have been timed, so those saw the 10,000 alone.
  const unfinished = await service.summaryTasks({ uid: 'ann', count: LOADED_TASKS, status: TaskStatus.pending });
  await openList(page);
  await page.locator('.vz-summary-list').evaluate(async (list, wanted) => {
    // Scrolls to the end again and again until the list itself states a size of 500. It reads that
    // from the first item's `aria-setsize` instead of counting items.
    while (Number(list.querySelector('li')?.ariaSetSize) < wanted) {
      list.scrollTop = list.scrollHeight;
      await new Promise(requestAnimationFrame);
    }
  }, LOADED_TASKS);
  const poll = await longestTaskDuring(page, async () => {
    for (const id of unfinished.task_ids) {
      // Changes the stored tasks directly and tells the page nothing, so the page has to learn of
      // it by asking. An id without a task changes nothing.
      Object.assign(tasks(service.service).get(String(id)) ?? {}, { status: TaskStatus.waiting });
    }
    // Two intervals, so that a whole poll falls into the measured time wherever the current one
    // stands.
    await pause(2 * POLL_MS);
  });
  return [
    { what: '10,000 summaries: click to the first cards', value: opening, unit: 'ms', budget: 300 },
    { what: '  500 cards change by a poll: longest task over 50 ms', value: poll, unit: 'ms', budget: 50 },
  ];
}

/** Each turn has a draft of its own. */
async function measureWorkbench(page: Page, service: Service): Promise<BenchRow> {
  await openWorkbenchBeside(page, '全员');
  await say(page, 'Summarize this week');
  await button(page, 'Save as summary').waitFor();
  // The page's own first request serves as the pattern for the others, which differ in their id
  // and message.
  const [first] = (await turns(service)).streamed;
  // Turns 2 to 100 go straight to the service, which is quicker than typing them. The page doesn't
  // show them until the workbench is opened again below.
  for (let turn = 2; turn <= TURNS; turn++) {
    await asUser(service, 'ann', 'POST', 'agent/chat', { ...first, request_id: `turn ${turn}`, message: 'Shorter' });
  }
  await openWorkbenchBeside(page, '全员');
  // A turn takes two rows, so the 200th row means that all 100 turns are drawn before the typing
  // is timed.
  await talk(page)
    .locator(`.vz-workbench-log__row:nth-child(${2 * TURNS})`)
    .waitFor();
  await composer(page).focus();
  return { what: 'Workbench with 100 turns: a typed character', value: await keyMs(page), unit: 'ms', budget: 16 };
}

/** From the answer until all of the text is there. */
async function openText(page: Page, title: string): Promise<number> {
  // By the keyboard: a click so soon after the last one would pass for the second half of a double click.
  await card(page, 'Filler 1').first().getByRole('button', { name: 'Filler 1' }).press('Enter');
  // The other summary must have replaced the long one first. Otherwise the 300 badges of the last
  // round would still be there and end the wait at once.
  await page.getByRole('heading', { name: 'Filler 1', exact: true, level: 2 }).waitFor();
  return card(page, title)
    .getByRole('button', { name: title })
    .evaluate(async (open: HTMLElement, badges) => {
      // Without this, a later round would find the answer of an earlier one and report far too
      // long a time.
      performance.clearResourceTimings();
      open.click();
      while (document.querySelectorAll('.vz-citation').length < badges) await new Promise(requestAnimationFrame);
      const answers = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
      // Counts from the end of the answer, not from the click, so the service's own time is left
      // out. Without such an answer the result is NaN.
      return performance.now() - (answers.find(({ name }) => name.endsWith('/personal'))?.responseEnd ?? Number.NaN);
    }, SENTENCES.length);
}

async function measureText(page: Page, service: Service): Promise<BenchRow[]> {
  const citations = SENTENCES.map((_, place) => ({
    index: place + 1,
    source: 'Launch',
    channel_id: 'launch',
    sender: 'Bo Berg',
    sender_uid: 'bo',
    content: 'We have agreed.',
    sent_at: '2026-03-02T10:00:00+08:00',
    context_before: [],
    context_after: [],
  }));
  const text = { title: 'Long', abstract: '', content: SENTENCES.join(''), citations, team_citations: [] };
  const task = {
    spaceId: SAMPLE_SPACES.acme,
    creatorUid: 'ann',
    title: 'Long',
    topic: 'Long',
    language: 'en-US',
  } as const;
  saveFinishedTask(service.service, task, text, 1);
  await service.summaryTasks({ uid: 'ann', count: 1 });
  await openList(page);
  const shown = await medianOf(RUNS, () => openText(page, 'Long'));
  // Pinning a badge should concern that badge alone, so any list item drawn again in the meantime
  // is counted.
  const pinned = await countDrawnAgain(page.locator('.summary-content-markdown'), 'li', async () => {
    await press(page, '[7]');
    await page.getByRole('dialog', { name: 'Citation [7]' }).waitFor();
  });
  return [
    { what: 'Summary of 30,000 characters: answer to its 300 badges', value: shown, unit: 'ms', budget: 200 },
    { what: '  sentences drawn again for a pinned badge', value: pinned, unit: 'sentences', budget: 0 },
  ];
}

/** The same text while it is written. */
async function measureWriting(page: Page, service: Service): Promise<BenchRow[]> {
  await service.summary({ hold: true });
  // The summary is ordered first, and the page is at a current step before the text is sent, so
  // the pieces arrive while it is open.
  const taskId = await orderSummary(service, 'Written');
  await openTask(page, 'Written');
  await page.locator('[aria-current=step]').waitFor();
  const drawings = await page.evaluateHandle(() => {
    const seen = { inFrame: 0, most: 0 };
    // An observer gets changes made together in one call, so a drawing counts once however many
    // nodes it touches. Two calls between two frames make `most` 2, which is over the budget of 1.
    const watcher = new MutationObserver(() => {
      seen.inFrame++;
      seen.most = Math.max(seen.most, seen.inFrame);
    });
    const beginFrame = () => {
      // Starts the count afresh in each frame, while `most` keeps the highest.
      seen.inFrame = 0;
      requestAnimationFrame(beginFrame);
    };
    beginFrame();
    watcher.observe(document.querySelector('.vz-summary-detail__area') ?? document, { childList: true, subtree: true });
    return seen;
  });
  const longest = await longestTaskDuring(page, async () => {
    // One sentence every 20 ms, so the 300 take at least six seconds.
    for (const delta of SENTENCES) {
      tell(service.service, { taskId, uid: 'ann' }, 'delta', { delta });
      await pause(1000 / EVENTS_A_SECOND);
    }
    // Not by a locator, whose search through the growing text would be measured too.
    const last = `[${SENTENCES.length}]`;
    // `[300]` stands in the last sentence only, so finding it means that the whole text has
    // arrived.
    await page.waitForFunction((end) => document.querySelector('.vz-summary-detail')?.textContent.includes(end), last);
  });
  return [
    { what: '  while it is written: longest task over 50 ms', value: longest, unit: 'ms', budget: 50 },
    { what: '  drawings in one frame', value: (await drawings.jsonValue()).most, unit: 'drawings', budget: 1 },
  ];
}

async function measureSelector(page: Page): Promise<BenchRow[]> {
  await openWorkbench(page);
  await press(page, 'Select chats');
  await page.getByRole('tab', { name: 'All directs' }).click();
  await page
    .getByRole('checkbox', { name: /^Person/ })
    .first()
    .waitFor();
  // Counts what is in the document, not the 10,000 chats there are to choose from.
  const rows = await page.getByRole('checkbox').count();
  const typed = await searchMs(page, page.getByRole('dialog').getByRole('searchbox'));
  return [
    { what: 'Chat selector of 10,000: keystroke to rows', value: typed, unit: 'ms', budget: 50 },
    { what: '  rows in the document', value: rows, unit: 'rows', budget: 40 },
  ];
}

/** As many small events, and as one that is in pieces everywhere. */
async function measureParser(): Promise<BenchRow> {
  // The small event has 133 characters and is repeated 39,421 times to reach 5 MB. The large one
  // exceeds 5 MB by itself and is used once.
  const events = [100, STREAM_BYTES].map((length) => `event: delta\ndata: {"delta":"${'x'.repeat(length)}"}\n\n`);
  const times: number[] = [];
  for (const event of events) {
    const bytes = new TextEncoder().encode(event.repeat(Math.ceil(STREAM_BYTES / event.length)));
    // The large event gives 5,121 chunks, the last of 33 bytes. They are views of the same bytes,
    // not copies.
    const chunks = Array.from({ length: Math.ceil(bytes.length / CHUNK_BYTES) }, (_, index) =>
      bytes.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES),
    );
    const time = await medianOf(RUNS, async () => {
      // A stream can be read only once, so each run gets a new one. It is filled as it is created,
      // before the clock starts, which leaves the reading and parsing to be timed.
      const body = new ReadableStream<Uint8Array>({
        start(controller) {
          for (const chunk of chunks) controller.enqueue(chunk);
          controller.close();
        },
      });
      const began = performance.now();
      await readEventBlocks(body, toStreamEvent);
      return performance.now() - began;
    });
    times.push(time);
  }
  // The slower of the two kinds of stream counts.
  return { what: 'A stream of 5 MB in chunks of 1 KB: parsing', value: Math.max(...times), unit: 'ms', budget: 200 };
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    const newPage = async () => browser.newPage(await profileOptions(service, { user: 'ann' }));
    const page = await newPage();
    // The entries are evaluated in order, each awaited before the next, so no two measurements run
    // at the same time.
    const rows = [
      ...(await measureList(page, service)),
      await measureWorkbench(page, service),
      ...(await measureText(page, service)),
      ...(await measureWriting(page, service)),
    ];
    await page.close();
    // Must come before the selector is measured, and comes after the others so that they aren't
    // slowed by so many chats.
    await service.populate({ space_id: SAMPLE_SPACES.acme, people: CHATS, chat_with: 'ann' });
    return [...rows, ...(await measureSelector(await newPage())), await measureParser()];
  } finally {
    await browser.close();
    await service.close();
  }
}
