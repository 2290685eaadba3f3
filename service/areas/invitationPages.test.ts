/*
 * Runs both kinds of invitation page against a served sample: the review address handed to a
 * manager, which is fetched without a session, and the public join page. Markup in the input shows
 * that it comes out escaped.
 */
import { expect, it } from 'vitest';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();

it('gives the review page to managers, under an address that serves for that invitation alone', async () => {
  const path = 'groups/showcase/member/h5confirm?invite_no=<b>7';
  await expect((await as('tess')).get(path)).rejects.toMatchObject({ status: 403 });
  const { url } = await (await as('sam')).get<{ url: string }>(path);
  expect(await (await fetch(url)).text()).toContain('<h1>Invitation &lt;b&gt;7</h1>');
  // Only the group changes here and the rest of the address stays, so the check on presigned
  // addresses answers 403.
  expect((await fetch(url.replace('showcase', 'design'))).status).toBe(403);
});

it.each([
  ['/web/join_org.html?code=acme-open', '<h1>Acme</h1>'],
  ['/api/web/join_org.html?code=<script>', '“&lt;script&gt;” is unknown'],
])('answers %s', async (path, html) => {
  expect(await (await fetch(service().origin + path)).text()).toContain(html);
});
