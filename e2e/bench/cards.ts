/*
 * Measures what Adaptive Cards cost in a chat: whether their renderer is fetched without need,
 * whether a new message disturbs a thousand drawn cards, and how long one large card takes to
 * appear. `measure` starts a service and a browser and takes these figures in turn. The helpers
 * place observers inside the page, and they have to be there before the message that they are to
 * measure is sent. The observers leave their results in handles, which are read once the page has
 * drawn the message.
 */
import { join } from 'node:path';
import { cardPayload } from '@service/bots/pilotCards';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { cardWith, OPS, openChat } from '../cards/steps';
import { log, open, start } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { type BenchRow, median } from './table';

const CARDS = 1000;
const NODES = 200;
const ROUNDS = 5;

function cardOf(title: string, nodes: number) {
  const block = (index: number) => ({
    type: 'TextBlock',
    text: `**${title}** line ${index} of [the log](https://a.test)`,
  });
  return cardPayload(title, { body: Array.from({ length: nodes }, (_, index) => block(index)) });
}

/** Notes when the socket last brought a message. It has to run before the page's own scripts. */
function noteArrivals(): void {
  window.WebSocket = class extends WebSocket {
    constructor(...address: ConstructorParameters<typeof WebSocket>) {
      super(...address);
      // Listens from the constructor on, ahead of any listener that the page adds. Each card sets
      // the mark anew, and a measure starts from the latest mark of that name.
      this.addEventListener('message', ({ data }) => String(data).includes('AdaptiveCard') && performance.mark('card'));
    }
  };
}

/** From the arrival of the next card to the frame after its drawing. */
function timeNextCard(page: Page, title: string) {
  // The promise is wrapped in an object because a bare one would be awaited here. As it is, the
  // handle comes back as soon as the observer is in place, and the card can be sent after that.
  return page.evaluateHandle((wanted) => {
    const time = new Promise<number>((resolve) => {
      const watcher = new MutationObserver(() => {
        // Only the last card counts, and only once its text is there; changes elsewhere in the
        // page are passed over.
        if (![...document.querySelectorAll('.ac-adaptiveCard')].at(-1)?.textContent?.startsWith(wanted)) return;
        watcher.disconnect();
        // An animation frame callback runs before the frame is painted. The timeout set in it runs
        // afterwards, so the time includes layout and painting.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.measure('drawn', 'card').duration)));
      });
      watcher.observe(document.body, { subtree: true, childList: true });
    });
    return { time };
  }, title);
}

/** From now on counts the changes to drawn cards, and the cards written as JSON, which ends each validation. */
function watchCards(page: Page) {
  return page.evaluateHandle(() => {
    const seen = { changes: 0, validations: 0 };
    const watcher = new MutationObserver((changes) => {
      seen.changes += changes.length;
    });
    for (const card of document.querySelectorAll('.vz-interactive-card')) {
      // Not the mount's own children: a row that scrolls away gives its drawing back.
      watcher.observe(card.querySelector('.ac-adaptiveCard') ?? card, { subtree: true, childList: true });
    }
    // Calls go through with unchanged results. Only those whose first argument is an Adaptive Card
    // are counted.
    JSON.stringify = new Proxy(JSON.stringify, {
      apply(stringify, self, values) {
        if (values[0]?.type === 'AdaptiveCard') seen.validations++;
        return Reflect.apply(stringify, self, values);
      },
    });
    // Remembers the elements themselves, so that a card drawn again as a new element can be told
    // from one that stayed.
    return { seen, drawn: new Set(document.querySelectorAll('.ac-adaptiveCard')) };
  });
}

/** Whoever has a chat that ends with a card gets them ahead, so that its cards are there with its texts. */
async function rendererFiles(page: Page): Promise<number> {
  await open(await start(page), 'Ann Lee');
  // Waits for late requests too, since a file fetched ahead may come well after the chat is shown.
  await page.waitForLoadState('networkidle');
  const files = await page.evaluate(() =>
    performance.getEntriesByType('resource').filter(({ name }) => name.includes('renderZunoCard')),
  );
  await page.close();
  return files.length;
}

/** A group fills with a bot's cards. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    // Measured before the thousand cards are written, and on a page of its own that is closed
    // again.
    const early = await rendererFiles(await browser.newPage(await profileOptions(service, { user: 'bo' })));
    const page = await browser.newPage(await profileOptions(service, { user: 'ivy' }));
    await page.addInitScript(noteArrivals);
    await openChat(page, 'Ops');

    service.seedMessages({ from: 'pilot', ...OPS, count: CARDS, payload: (number) => cardOf(`Card ${number}`, 3) });
    await cardWith(page, `Card ${CARDS} line 2`).waitFor();
    const watching = await watchCards(page);
    await service.message({ from: 'tom', ...OPS, payload: { type: 1, content: 'That is a lot.' } });
    // The counts are read only after the text is drawn, so that they include what its drawing has
    // caused.
    await log(page).getByText('That is a lot.').waitFor();
    // Adds the changes inside cards that were there before to the cards whose element is new.
    // Either kind of redrawing thus lifts the figure above 0.
    const { redrawn, validations } = await watching.evaluate(({ seen, drawn }) => ({
      redrawn:
        seen.changes + [...document.querySelectorAll('.ac-adaptiveCard')].filter((each) => !drawn.has(each)).length,
      validations: seen.validations,
    }));

    const times: number[] = [];
    for (let round = 1; round <= ROUNDS; round++) {
      // Awaited before the card is sent, as a card that was drawn before the observer started
      // could be missed. The round in the title keeps the previous large card from ending the
      // wait.
      const timing = await timeNextCard(page, `Large ${round}`);
      await service.message({ from: 'pilot', ...OPS, payload: cardOf(`Large ${round}`, NODES) });
      times.push(await timing.evaluate(({ time }) => time));
    }
    return [
      { what: 'Card renderer fetched by a user without cards', value: early, unit: 'files', budget: 0 },
      { what: 'A message among 1,000 cards: cards redrawn', value: redrawn, unit: 'cards', budget: 0 },
      { what: 'A message among 1,000 cards: cards validated', value: validations, unit: 'cards', budget: 0 },
      { what: 'A card of 200 nodes, from the socket to the screen', value: median(times), unit: 'ms', budget: 200 },
    ];
  } finally {
    // Runs after a failed measurement too, so neither the browser nor the service outlives it.
    await browser.close();
    await service.close();
  }
}
