/*
 * Reads sample documents through signed-in clients of a running service. The table takes one
 * readable document for each form, while the second test leads a single document through its
 * refusals in turn.
 */
import { expect, it } from 'vitest';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();

it.each([
  ['brief/content', { doc: { content: expect.arrayContaining([expect.objectContaining({ type: 'heading' })]) } }],
  ['floor-plan/scene', { elements: expect.arrayContaining([{ type: 'text', text: 'Bar' }]) }],
  ['budget/sheet', { sheetCells: { 'Sheet1!0:0': { v: 'Item' }, 'Sheet1!1:2': { v: '840' } } }],
  ['invitation/html-preview', { preview: { heading: 'You are invited', paragraphs: { length: 2 } } }],
])('shows %s to its readers', async (path, body) => {
  // `toMatchObject` compares only the fields named in the table, so `{ length: 2 }` counts the
  // paragraphs without quoting them.
  expect(await (await as('sam')).get(`docs/${path}`)).toMatchObject(body);
});

it('tells apart what is closed, unknown, of another kind and deleted', async () => {
  const sam = await as('sam');
  await expect(sam.get('docs/secret/scene')).rejects.toMatchObject({ status: 403 });
  await expect(sam.get('docs/none/content')).rejects.toMatchObject({ status: 404 });
  // Access is decided before the kind is compared: the address that gave 403 gives 409 once sam is
  // a reader.
  await service().document({ doc_id: 'secret', readers: ['sam'] });
  await expect(sam.get('docs/secret/scene')).rejects.toThrow('409: {"error":"unsupported_doc_type"}');
  await service().document({ doc_id: 'secret', deleted: true });
  await expect(sam.get('docs/secret/content')).rejects.toMatchObject({ status: 410 });
});
