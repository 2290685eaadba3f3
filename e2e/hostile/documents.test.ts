// Whatever a previewed document says or does, the window around it goes on answering.
import { openFile, openReference, postFile, preview } from '../preview/steps';
import { test as base } from '../support/journey';
import { isAtEase, LONG_JOURNEY_MS, WIDE } from './steps';

const test = base.extend({ needsWindows: true });

/** A million objects. */
const NESTED = '(function nest(depth) { return depth ? Array.from({ length: 10 }, () => nest(depth - 1)) : {}; })(6)';

test.for([
  ['sends its page nested objects', `const all = ${NESTED}; for (let i = 0; i < 20; i++) parent.postMessage(all, '*')`],
  ['sends them past its page', `const all = ${NESTED}; for (let i = 0; i < 20; i++) top.postMessage(all, '*')`],
  ['never stops loading', 'location.reload()'],
])('nobody waits for a document that %s', { timeout: LONG_JOURNEY_MS }, async ([, script], { newProfile, service }) => {
  await postFile(service, 'report.htm', `<script>onload = () => setTimeout(() => { ${script} })</script>`);
  const page = await openReference(await newProfile({ user: 'ann', viewport: WIDE }));
  // The first three only say that the document can come, is on its way, and has come.
  const next = await page.evaluateHandle(() => {
    let heard = 0;
    return { message: new Promise((come) => addEventListener('message', () => ++heard === 4 && come(heard))) };
  });
  await openFile(page, 'report.htm');
  await next.evaluate(({ message }) => message);
  await isAtEase(page);
});

test.for(['parent', 'top'])(
  'a document is taken away that floods its %s with messages',
  {
    timeout: LONG_JOURNEY_MS,
  },
  async (target, { newProfile, service }) => {
    await postFile(
      service,
      'flood.html',
      `<script>for (let i = 0; i < 1e5; i++) ${target}.postMessage(0, '*')</script>`,
    );
    const page = await openReference(await newProfile({ user: 'ann', viewport: WIDE }));
    await openFile(page, 'flood.html');
    await preview(page).getByText('HTML rendering failed').waitFor();
    await isAtEase(page);
  },
);
