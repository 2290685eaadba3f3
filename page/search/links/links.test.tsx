import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { connectApp, resetApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { t } from '@/framework/text/i18n';
import { convoyPreviewClickHandler, parseWebhookIssuePreviewTarget } from './convoyLinks';
import { openDocHit, openDriveFileHit } from './openHit';

const ISSUE = '/convoy/acme/issues/ENG-12';

beforeEach(() => connectApp('https://api.test/v1/'));
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  resetApp();
});

test.each([
  [`${ISSUE}/?tab=1#c`, 'acme'],
  ['https://api.test/convoy/%41cme/issues/1', 'Acme'],
  [`https://page.test:8443${ISSUE}`, undefined],
  [`https://ann:secret@page.test${ISSUE}`, undefined],
  [`ftp://page.test${ISSUE}`, undefined],
  [`${ISSUE}/comments`, undefined],
  ['/convoy/a%2Fb/issues/1', undefined],
  ['/convoy/%/issues/1', undefined],
])('the workspace to preview for %s', (link, workspace) => {
  expect(parseWebhookIssuePreviewTarget(link, 'https://page.test/')?.workspaceSlug).toBe(workspace);
});

/** Answers the opening of a preview, and a click that tells whether it was taken from the browser. */
function linkTo(href: string) {
  const open = vi.fn();
  ZERuv.endpoints.registerChatWebhookIssuePreview('test', () => null);
  const handler = convoyPreviewClickHandler(open);
  const passed = vi.fn();
  render(
    // biome-ignore lint/a11y: they stand for a message's row and body
    <div onClickCapture={(event) => event.preventDefault()} onClick={passed} onAuxClick={passed}>
      <a href={href} onClick={handler} onAuxClick={handler}>
        <b>Issue</b>
      </a>
    </div>,
  );
  function isTaken(type = 'click', init: MouseEventInit = {}) {
    passed.mockClear();
    fireEvent(screen.getByText('Issue'), new MouseEvent(type, { bubbles: true, cancelable: true, ...init }));
    return passed.mock.calls.length === 0;
  }
  return { open, isTaken };
}

test('only a plain click is taken, and none while nothing draws previews', () => {
  expect(convoyPreviewClickHandler(() => {})).toBeUndefined();
  const { open, isTaken } = linkTo(`https://api.test${ISSUE}`);
  expect([isTaken('click', { ctrlKey: true }), isTaken('auxclick', { button: 2 })]).toEqual([false, false]);
  expect([isTaken(), isTaken('auxclick', { button: 1 })]).toEqual([true, true]);
  const target = { workspaceSlug: 'acme', issueIdentifier: 'ENG-12', sourceUrl: `https://api.test${ISSUE}` };
  expect(open.mock.calls).toEqual([[target], [target]]);
});

test('a strange host is left to a browser; the shell is asked about it, once in half a minute', async () => {
  const { open, isTaken } = linkTo(`https://strange.test${ISSUE}`);
  expect(isTaken()).toBe(false);

  vi.useFakeTimers();
  const answers: ((decision: { mode: string }) => void)[] = [];
  vi.stubGlobal('__POWERED_DESKTOP__', true);
  vi.stubGlobal('ipc', { invoke: () => new Promise((answer) => answers.push(answer)) });
  expect([isTaken(), isTaken(), answers.length]).toEqual([true, true, 1]);
  vi.advanceTimersByTime(30_001);
  isTaken();
  answers[0]?.({ mode: 'open' });
  answers[1]?.({ mode: 'preview' });
  await vi.advanceTimersByTimeAsync(0);
  expect(open).toHaveBeenCalledOnce();
});

const FILE = { file_id: 7, space_id: 's1', name: 'Trail map.pdf' };

test('in a browser a hit opens in a tab without opener, unless that is blocked or it has no page', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const tab = { opener: window, location: { href: '' } };
  const open = vi.fn().mockReturnValueOnce(tab);
  const options = { open, getLinksBridge: () => undefined };
  const told = noteToldFailures();
  await openDriveFileHit(FILE, options);
  const href = `${location.origin}/drive/f/7?name=Trail+map.pdf&size=&spaceId=s1`;
  expect(tab).toEqual({ opener: null, location: { href } });

  for (const type of ['blob', 'doc', 'folder']) await openDriveFileHit({ ...FILE, type }, options);
  const unavailable = t('base.globalSearch.drive.unavailable');
  expect(told).toEqual([t('base.globalSearch.drive.popupBlocked'), unavailable, unavailable]);
});

test('the shell is given the address at the service, and its refusal is told', async () => {
  vi.stubGlobal('location', new URL('https://app.local/index.html'));
  const openExternal = vi.fn(async () => ({ ok: false }));
  const options = { open: vi.fn(), getLinksBridge: () => ({ openExternal }) };
  const told = noteToldFailures();
  await openDocHit({ docId: 'a/b c' }, options);
  expect(openExternal).toHaveBeenCalledWith('https://api.test/d/a%2Fb%20c');
  expect(told).toEqual([t('base.globalSearch.docs.popupBlocked')]);
});
