import { SAMPLE_GROUPS, SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import type { Service } from '../support/profile';
import { menu } from '../support/steps';

/** The summary's page, opened from the list. */
export async function openTask(page: Page, title: string): Promise<void> {
  await page.goto('/');
  await menu(page, 'AI Summary').click();
  await chooseTask(page, title);
}

export async function chooseTask(page: Page, title: string): Promise<void> {
  await page.getByText(title, { exact: true }).first().click();
  await page.getByRole('heading', { name: title, exact: true, level: 2 }).waitFor();
}

/** A call to the summary service, in Acme; answers its data. */
export async function asUser<Data>(
  service: Service,
  user: string,
  method: string,
  path: string,
  body?: object,
): Promise<Data> {
  const session = { ...(await service.signIn(user)), spaceId: SAMPLE_SPACES.acme };
  const { data } = await service.callAt<{ data: Data }>(session, method, `/summary/api/v1/${path}`, body);
  return data;
}

/** Ann orders a summary of "Launch" for herself, or of "Design" with others. Answers its id. */
export async function orderSummary(service: Service, title: string, others: string[] = []): Promise<number> {
  const { task_id } = await asUser<{ task_id: number }>(service, 'ann', 'POST', 'summaries', {
    title,
    topic: title,
    summary_mode: 2,
    sources: [{ source_type: 1, source_id: others.length > 0 ? SAMPLE_GROUPS.design : SAMPLE_GROUPS.launch }],
    ...(others.length > 0 && { participants: ['ann', ...others].map((user_id) => ({ user_id })) }),
  });
  return task_id;
}

/** The bodies of what was sent to this path of the summary service, oldest first. */
export async function sentTo(service: Service, method: string, path: string): Promise<unknown[]> {
  const requests = await service.requests(`summary/api/v1/${path}`);
  return requests.filter((request) => request.method === method && request.path.endsWith(path)).map(({ body }) => body);
}
