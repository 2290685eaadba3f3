/*
 * Runs SecretsVM against a stubbed fetch to check how it treats failures: a deletion answered with
 * 404, a first read that fails, and a later one that fails while a list is shown. The replies are
 * queued in the order of the expected reads, so an extra request would shift them.
 */
import { fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { connectApp, resetApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { SecretsVM } from './SecretsVM';

afterEach(() => resetApp());

it('counts a secret as deleted that another device has deleted before', async () => {
  const stored = { secret_id: 'one', display_name: 'Build key', kind: 'llm' };
  // The first read returns the secret and the one after the deletion returns none, so an empty
  // list at the end proves that the 404 led to a reload.
  const lists = [[stored], []];
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit) =>
    method === 'DELETE' ? new Response(null, { status: 404 }) : Response.json(lists.shift()),
  );
  connectApp('http://service.test/v1/');
  const vm = new SecretsVM();
  await vm.load();
  for (const secret of vm.secrets ?? []) vm.confirmDelete(secret);
  fireEvent.click(await screen.findByRole('button', { name: 'Delete' }));
  await vi.waitFor(() => expect(vm.secrets).toEqual([]));
});

it('keeps its list when it can’t be read anew, and recovers when it couldn’t be read at first', async () => {
  const stored = { secret_id: 'one', display_name: 'Build key', kind: 'llm' };
  // One status for each read: load fails, the first renew succeeds, the second fails again.
  const answers = [503, 200, 503].map((status) => Response.json([stored], { status }));
  const said = noteToldFailures();
  const fetch = vi.fn(async () => answers.shift());
  vi.stubGlobal('fetch', fetch);
  connectApp('http://service.test/v1/');
  const vm = new SecretsVM();
  await vm.load();
  expect([vm.hasFailed, said.length]).toEqual([true, 1]);
  // Renewing has an effect here because the failed load set hasFailed; with neither a list nor a
  // failure it would return at once.
  vm.renew();
  await vi.waitFor(() => expect(vm.secrets).toHaveLength(1));
  vm.renew();
  await vi.waitFor(() => expect(fetch.mock.results).toHaveLength(3));
  // The third call has only been made by now. Waiting for a timer lets its failure be handled
  // before the list is checked.
  await new Promise((resolve) => setTimeout(resolve));
  expect([vm.secrets?.length, vm.hasFailed]).toEqual([1, false]);
});
