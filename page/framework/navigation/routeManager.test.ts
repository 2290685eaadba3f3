/*
 * Drives the route and menu managers that ZERuv shares, from path normalising and address writing
 * to guarded back moves and the menu listing. The tests read the outcome from the address, the
 * current path and the shown content. Because they work on the same shared objects, resetApp runs
 * after each one.
 */
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '../app/ZERuv';
import { reloadApp, resetApp } from '../testing/testApp';
import { Menus } from './menus';
import { type HistoryGuard, normalizeRoutePath } from './routeManager';

const { route, menus } = ZERuv;

afterEach(() => resetApp());

it('normalises paths', () => {
  const paths = ['mail/', '/mail//?a=1#b', '  ', '///', undefined];
  expect(paths.map(normalizeRoutePath)).toEqual(['/mail', '/mail', '/', '/', '/']);
});

it('writes the address only when it differs', () => {
  reloadApp('https://web.example/?invite=x');
  const push = vi.spyOn(history, 'pushState');
  route.syncPath('/');
  route.syncPath('/');
  route.syncPath('mail/', 'replace');
  // The first sync pushes, as `/?invite=x` differs from `/`; the second finds them equal; the
  // third replaces. That leaves one push.
  expect([push.mock.calls.length, location.href]).toEqual([1, 'https://web.example/mail']);
  route.syncPath('/s/share/abc?sp=acme');
  expect([route.currentPath, location.href]).toEqual(['/s/share/abc', 'https://web.example/s/share/abc?sp=acme']);
});

it("keeps the route of the shell's document in memory", () => {
  reloadApp(`${SHELL_DOCUMENT_URL}?sid=abc123`);
  expect(route.currentPath).toBe('/');
  route.syncPath('/contacts');
  window.dispatchEvent(new Event('pageshow'));
  expect([route.addressPath(), location.href]).toEqual(['/contacts', SHELL_DOCUMENT_URL]);
});

describe('the back button', () => {
  // The address changes before the event, because the router reads the target from it.
  function goBack() {
    history.replaceState({}, '', '/contacts');
    window.dispatchEvent(new PopStateEvent('popstate'));
  }

  function inMail(guard: HistoryGuard) {
    reloadApp('https://web.example/mail');
    route.register('/contacts/', () => 'contacts page');
    // Going back now runs the popstate handler synchronously, so the tests need not wait for a
    // replayed move.
    vi.spyOn(history, 'back').mockImplementation(goBack);
    const moves: string[] = [];
    onTestFinished(route.setHistoryGuard(guard));
    onTestFinished(route.addHistoryListener((path) => moves.push(path)));
    return { state: () => [location.pathname, route.currentPath, ZERuv.shared.content, moves] };
  }

  const arrived = ['/contacts', '/contacts', 'contacts page', ['/contacts']];

  it('is undone while a guard holds, and repeated when it lets go', () => {
    const guard = vi.fn<HistoryGuard>(() => false);
    const page = inMail(guard);
    goBack();
    expect(page.state()).toEqual(['/mail', '/mail', undefined, []]);

    // By now the move is held, so this `proceed` goes back again, and the replay passes without
    // asking the guard a second time.
    guard.mock.calls[0]?.[1]();
    expect(page.state()).toEqual(arrived);
    expect(guard).toHaveBeenCalledOnce();
  });

  it('passes a guard that proceeds at once', () => {
    const page = inMail((_, proceed) => {
      proceed();
      // The answer no longer counts, since `proceed` has already passed the move.
      return false;
    });
    goBack();
    expect(page.state()).toEqual(arrived);
    expect(history.back).not.toHaveBeenCalled();
  });
});

it('lists the menus that want to show, with the latest icon override', () => {
  menus.register('mail', () => undefined, 1);
  menus.register('apps', () => new Menus('apps', '/apps', 'Apps', 'own', 'own'), 3);
  menus.register('chat', () => new Menus('chat', '/', 'Chats', 'own', 'own'), 2);
  const icons = () => menus.menusList().map(({ id, selectedIcon }) => `${id} ${selectedIcon}`);
  const removeFirst = menus.registerIconOverride('apps', 'first');
  const removeSecond = menus.registerIconOverride('apps', 'second');

  // The map holds the second override by now, so this removal changes nothing.
  removeFirst();
  expect(icons()).toEqual(['chat own', 'apps second']);
  removeSecond();
  expect(icons()).toEqual(['chat own', 'apps own']);
});
