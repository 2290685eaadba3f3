import { readFile, rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { BusMessage } from './busWire';
import { type BusService, SessionBus } from './SessionBus';

const PORTAL: BusService = {
  name: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Screenshot',
};
const REQUEST = 'org.freedesktop.portal.Request';
const CANCELLED = 1;
/** Long enough for a user who is asked first. */
const ANSWER_WAIT_MS = 60_000;

/** The screen as the desktop itself reads it, which may ask the user first. Undefined when the user refuses. */
export async function askForScreenshot(): Promise<Buffer | undefined> {
  const bus = await SessionBus.open();
  const timer = setTimeout(() => bus.close(), ANSWER_WAIT_MS);
  try {
    const response = new Promise<BusMessage | undefined>((resolve) => {
      bus.on('signal', (signal) => signal.interface === REQUEST && signal.member === 'Response' && resolve(signal));
      bus.once('closed', () => resolve(undefined));
    });
    const [handle] = await bus.call(PORTAL, 'Screenshot', 'sa{sv}', ['', []]);
    const { path, body: [status, results] = [] } = (await response) ?? {};
    // Any program of the session can send here, and the file is deleted below.
    if (!path || path !== handle) throw new Error('The desktop answered no request for a screenshot');
    if (status === CANCELLED) return undefined;
    const [, [, address] = []] = (results as [string, [string, string]][]).find(([name]) => name === 'uri') ?? [];
    if (!address) throw new Error('The desktop took no screenshot');

    // The desktop leaves the file among the user's pictures.
    const file = fileURLToPath(address);
    const picture = await readFile(file);
    await rm(file, { force: true });
    return picture;
  } finally {
    clearTimeout(timer);
    bus.close();
  }
}
