import type { BrowserContext } from 'playwright-core';

/**
 * No journey waits between two clicks, and the next one must not pass for the second half of a double click. So the
 * pages are told that more time goes by. The halves of the browser driver's own double clicks are much closer still.
 */
export async function hurry(context: BrowserContext, times = 20): Promise<void> {
  await context.addInitScript(stretchEventTimes, times);
  // A page that is just leaving its document has the script in the next one.
  await Promise.allSettled(context.pages().map((page) => page.evaluate(stretchEventTimes, times)));
}

function stretchEventTimes(times: number): void {
  const { get } = Object.getOwnPropertyDescriptor(Event.prototype, 'timeStamp') ?? {};
  Object.defineProperty(Event.prototype, 'timeStamp', {
    configurable: true,
    get() {
      return times * get?.call(this);
    },
  });
}
