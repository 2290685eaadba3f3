import { html } from 'hono/html';

/** A page of the service's own that says one thing. All texts are escaped. One that takes the chat's tab leads back. */
export function plainPage(title: string, sentence: string, wayBack = '') {
  return html`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif; }
  main { max-width: 380px; margin: 18vh auto 0; padding: 0 24px; text-align: center; overflow-wrap: anywhere; }
  h1 { margin: 0 0 8px; font-size: 20px; }
  p { white-space: pre-wrap; }
</style>
<main>
  <h1>${title}</h1>
  <p>${sentence}</p>
  ${wayBack && html`<a href="/">${wayBack}</a>`}
</main>`;
}
