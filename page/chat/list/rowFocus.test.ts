import { afterEach, expect, test } from 'vitest';
import { stackDialog } from '@/framework/controls/dialogStack';
import { keepRowFocus } from './rowFocus';

afterEach(() => document.body.replaceChildren());

const markup = (id: string) => `<button data-arrow-stop data-object-id="${id}">${id}</button>`;
const row = (id: string) => document.querySelector(`[data-object-id="${id}"]`) as HTMLElement;
const settle = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  { name: 'goes to the next row', leaving: 'b', focused: 'c' },
  { name: 'goes back from the last row', leaving: 'c', focused: 'b' },
  { name: 'follows a row that was moved', leaving: 'b', movedTo: '#open', focused: 'b' },
  { name: 'stays out of a folded section', leaving: 'b', movedTo: '[inert]', focused: 'c' },
  { name: 'is not taken back once the user has left', leaving: 'b', left: true, focused: undefined },
])('the focus $name', async ({ leaving, movedTo, left, focused }) => {
  document.body.innerHTML = `<nav><p id="open"></p>${['a', 'b', 'c'].map(markup).join('')}<p inert></p></nav>`;
  keepRowFocus(document.querySelector('nav'));
  row(leaving).focus();
  if (left) row(leaving).blur();
  await settle();

  row(leaving).remove();
  if (movedTo) document.querySelector(movedTo)?.insertAdjacentHTML('beforeend', markup(leaving));
  await settle();
  expect(document.activeElement).toBe(focused ? row(focused) : document.body);
});

test('the focus goes on from a row whose removal a dialog has confirmed', async () => {
  document.body.innerHTML = `<nav>${['a', 'b', 'c'].map(markup).join('')}</nav>`;
  keepRowFocus(document.querySelector('nav'));
  row('b').focus();
  const dialog = document.createElement('dialog');
  const closeDialog = stackDialog(dialog);
  dialog.appendChild(document.createElement('button')).focus();
  await settle();

  row('b').remove();
  await settle();
  closeDialog();
  await settle();
  expect(document.activeElement).toBe(row('c'));
});
