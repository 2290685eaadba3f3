/*
 * Covers what text a template puts into a request, and how TemplatesVM keeps its list and editor
 * right when answers fail or come out of order. The stubbed service hands out the queued lists and
 * posts in the order in which requests arrive, so the order of calls on the view model decides
 * which answer each one gets.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { loadTexts } from '../create/testing/loadTexts';
import type { TopicTemplate } from '../service/records';
import { envelope, stubSummary } from '../service/testing/stubSummary';
import { TemplatesVM } from './TemplatesVM';
import { topicTemplateToWorkbenchScope } from './templateChoice';

beforeEach(loadTexts);
afterEach(resetApp);

const preset: TopicTemplate = { id: 'p', label: 'Risks', description: 'All risks ', pattern: '', type: 'fixed' };
const keys = [{ key: 'who', label: 'Ann' }];

// A blank pattern gives way to the trimmed description, and only the first {who} is filled in.
// With is_overridden the pattern 'x' goes unused and the description keeps its trailing space.
it.each([
  ['an empty pattern', preset, 'All risks'],
  ['a key that comes twice', { ...preset, pattern: ' {who} and {who}', placeholders: keys }, 'Ann and {who}'],
  [
    'the user’s own words',
    { ...preset, pattern: 'x', is_overridden: true },
    'Summary topic: Risks\nContent focus: All risks ',
  ],
  ['no content', { ...preset, description: '', is_custom: true }, 'Summary topic: Risks'],
])('a template with %s asks for', (_case, template, requirement) => {
  expect(topicTemplateToWorkbenchScope(template).requirement).toBe(requirement);
});

it('a template made while the list is on its way stays, and one that fails keeps its words', async () => {
  let answerLate = (_list: Response) => {};
  const late = new Promise<Response>((resolve) => {
    answerLate = resolve;
  });
  const own = { ...preset, id: 'own', is_custom: true };
  // The first list stays open until answerLate is called; the second is there at once.
  const lists = [late, envelope({ templates: [preset, own], custom_template_limit: 2 })];
  const posts = [envelope(null, 50000), envelope({ template: own })];
  stubSummary(({ method }) => (method === 'POST' ? posts : lists).shift() ?? envelope(null, 1));
  const host = { onDone: vi.fn(), onBegun: () => () => 'No luck' };
  const vm = new TemplatesVM(host);
  vm.didMount();
  expect(vm.presets).toHaveLength(8);

  vm.create();
  // Of the 120 characters typed, 100 are kept.
  vm.type('label', 'x'.repeat(120));
  vm.type('description', 'All risks');
  vm.save();
  await vi.waitUntil(() => vm.error === 'No luck');
  expect([vm.editor?.label.length, vm.editor?.description]).toEqual([100, 'All risks']);
  // The second call must do nothing while the first is under way, or onDone would be called twice.
  vm.save();
  vm.save();
  await vi.waitUntil(() => vm.presets.length === 1);
  answerLate(envelope({ templates: [preset], custom_template_limit: 0 }));
  await late;
  // Lets everything that waits for the late list run before the check that it changed nothing.
  await new Promise((resolve) => setTimeout(resolve));
  expect([vm.ownTemplates, vm.limit, vm.editor]).toEqual([[own], 2, undefined]);
  expect(host.onDone).toHaveBeenCalledExactlyOnceWith('created', own);
  vm.didUnMount();
});
