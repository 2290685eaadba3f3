/*
 * Renders the whole queue against a stubbed `fetch` and a stubbed `IntersectionObserver`, to see
 * that paging continues when the lists of one tab answer at different speeds. The approved list
 * answers at once with one of two pages, while the others need 20 ms and bring nothing.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { connectApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { ReviewQueue } from './ReviewQueue';

afterEach(resetApp);

/** All of it is in view, as in a tall window, where nobody can scroll to ask for more. */
class EverythingInView {
  readonly #report: (entries: object[]) => void;
  constructor(report: (entries: object[]) => void) {
    this.#report = report;
  }
  observe() {
    // Reports once for each `observe`, after that call has returned. Page 2 therefore depends on
    // the end being observed anew once loading is over.
    queueMicrotask(() => this.#report([{ isIntersecting: true }]));
  }
  disconnect() {}
}

it('goes on to the next page when the other lists of the tab answer later, with nothing', async () => {
  connectApp('https://api.example/v1/');
  signInApp({ uid: 'ann', token: 't', spaceId: 'a' });
  vi.stubGlobal('IntersectionObserver', EverythingInView);
  vi.stubGlobal('fetch', async (address: string) => {
    const query = new URL(address).searchParams;
    const [status, page] = [query.get('status'), query.get('page')];
    const isApproved = status === 'approved';
    if (!isApproved) await new Promise((resolve) => setTimeout(resolve, 20));
    // The page number becomes part of the name, so 'Plugin 2' can come only from the second
    // request.
    const data = isApproved ? [{ review_id: page, plugin_name: `Plugin ${page}`, status, submitted_at: '2026' }] : [];
    const pagination = { page: Number(page), page_size: 1, total: isApproved ? 2 : 0 };
    return new Response(JSON.stringify({ data, pagination }));
  });
  render(<ReviewQueue />);
  fireEvent.click(screen.getByRole('tab', { name: /Processed/ }));
  expect(await screen.findByText('Plugin 2')).toBeVisible();
});
