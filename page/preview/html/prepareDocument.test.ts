/*
 * Checks where `prepareDocument` cuts a document to put in its script and base element, by
 * comparing the whole result with the script folded into one sign.
 */
import { expect, it } from 'vitest';
import { prepareDocument } from './prepareDocument';

it.each([
  ['<html><HEAD data-a="$&">x', undefined, '<html><HEAD data-a="$&">§x'],
  ['<html lang="en"><header>x', undefined, '<html lang="en">§<header>x'],
  ['<!DOCTYPE html><p>x', undefined, '<!DOCTYPE html>§<p>x'],
  ['<!-- <head> --><?xml?><!DOCTYPE html>\n<p>x', undefined, '<!-- <head> --><?xml?><!DOCTYPE html>\n§<p>x'],
  ['<script>"<head>"</script><head>', undefined, '§<script>"<head>"</script><head>'],
  ['<p>x', 'https://a.test/?a&"<', '§<base href="https://a.test/?a&amp;&quot;&lt;"><p>x'],
  ['<head><BASE href="/">', 'https://a.test/', '<head>§<BASE href="/">'],
])('puts the monitor and the base into %j', (html, base, prepared) => {
  // Without a `g` flag only the first script is folded, so one put in twice would show.
  expect(prepareDocument(html, base).replace(/<script data-vz="csp-monitor">.*?<\/script>/s, '§')).toBe(prepared);
});
