/*
 * Renders the page of own skills against a stubbed fetch, in which list and detail give different
 * names for one skill, and expects the edit form to show the detail's.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { connectApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { MySkills } from './MySkills';

afterEach(resetApp);

it('edits a skill as it is stored now, not as it was when it was listed', async () => {
  connectApp('https://api.example/v1/');
  signInApp({ uid: 'ann', token: 't', spaceId: 'a' });
  const skill = { plugin_id: 'p1', plugin_name: 'Listed', visibility: 'private', manifest_json: { name: 'demo' } };
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname } = new URL(address);
    const isDetail = pathname.endsWith('/plugins/detail');
    // The detail gives the renamed skill and the list the old one; any other address gives false,
    // which the next line turns into an empty list.
    const data = isDetail ? { plugin: { ...skill, plugin_name: 'Renamed' } } : pathname.endsWith('/plugins') && [skill];
    return new Response(JSON.stringify({ data: data || [] }));
  });
  render(<MySkills />);
  fireEvent.click(await screen.findByRole('button', { name: 'Edit demo' }));
  expect(await screen.findByRole('textbox', { name: 'Display Name' })).toHaveValue('Renamed');
});
