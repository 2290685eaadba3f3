import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { log, open, start } from '../chat/steps';
import type { Service } from '../support/profile';
import { postToShowcase } from './showcaseSteps';

export const rowWith = (page: Page, text: string) => log(page).getByRole('article').filter({ hasText: text });

export const sayInShowcase = (service: Service, content: string, fields?: object) =>
  postToShowcase(service, 'tess', { type: 1, content, ...fields });

/** Sam's direct chat with the bot, which holds one plain greeting. */
export async function openHelper(page: Page, service: Service): Promise<Page> {
  const payload = { type: 1, content: 'Ask me anything', space_id: SAMPLE_SPACES.showroom };
  await service.message({ from: 'helper', channel_id: 'sam', channel_type: 1, payload });
  await start(page);
  await open(page, 'Helper');
  return page;
}

/** The late code that only some messages need, as far as the page has asked for it. */
export function heavyCodeFetched(page: Page): Promise<string[]> {
  return page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .flatMap(
        ({ name }) =>
          /\/assets\/(mathSteps|highlight|Lightbox|amrPlayer|stickerWorker)-[^/]*\.js$/.exec(name)?.[1] ?? [],
      ),
  );
}
