/*
 * Renders the sample provider's sign-in form as one self-contained HTML document, with the
 * identities as choices. The form names no action, so the browser posts it back to the address
 * that it came from.
 */
import { html } from 'hono/html';
import { IDENTITIES, PROVIDER } from './provider';

/** The provider's own page. It is another company's, so it takes nothing from the client's theme. */
export function signInPage(problem?: string) {
  // The mark goes by `linkedUid`: Ann's option reads "Ann Lee", Dana's "Dana Reyes (new here)".
  const choices = IDENTITIES.map(
    ({ subject, name, linkedUid }) =>
      html`<option value="${subject}">${name}${linkedUid ? '' : ' (new here)'}</option>`,
  );
  // The `html` tag escapes plain strings such as `problem`, but takes in nested `html` results as
  // markup. An undefined `problem` leaves nothing behind.
  return html`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${PROVIDER.name}</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif; }
  form { display: grid; gap: 8px; width: 300px; margin: 14vh auto; }
  h1, p { margin: 0 0 8px; }
  select, input, button { padding: 8px; font: inherit; }
  input { margin-bottom: 8px; }
  [role=alert] { color: light-dark(#b3261e, #ffb4ab); }
</style>
<form method="post">
  <h1>${PROVIDER.name}</h1>
  <p>The sample identity provider. Its people have the sample password.</p>
  ${problem && html`<p role="alert">${problem}</p>`}
  <label for="subject">Identity</label>
  <select id="subject" name="subject">${choices}</select>
  <label for="password">Password</label>
  <input id="password" name="password" type="password" autocomplete="current-password" autofocus>
  <button>Sign in</button>
  <button name="cancel" value="1">Cancel</button>
</form>`;
}
