import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { createInterface } from 'node:readline';
import { Refusal } from './run.js';

const USUAL_PORT = 4310;

export const SAMPLE_ACCOUNT =
  'Sign in as "ann" with the password "sunny-day-1", or as "sam" to see every kind of message.';

/** The usual port keeps the address, and with it a browser's sign-in, from one start to the next. */
async function choosePort() {
  const probe = createServer().listen(USUAL_PORT, '127.0.0.1');
  try {
    await once(probe, 'listening');
  } catch {
    return 0;
  }
  await once(probe.close(), 'close');
  return USUAL_PORT;
}

/**
 * Starts the built service as a child that ends with this process, and this process with it.
 * @param {string} program
 * @param {string[]} args
 * @returns {Promise<{ origin: string, isShared: boolean }>} `isShared`: another start's service is running already
 */
export async function startLocalService(program, args) {
  const child = spawn(process.execPath, [program, '--port', String(await choosePort()), ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  process.on('exit', () => child.kill());
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit());
  return new Promise((resolve, reject) => {
    child.on('close', () => reject(new Refusal('The local service did not start.')));
    createInterface(child.stdout).on('line', (line) => {
      const [, state, origin] = /^(ready|shared) (\S+)$/.exec(line) ?? [];
      if (!origin) return console.log(line);
      if (state === 'ready') child.on('close', reportEnd);
      resolve({ origin, isShared: state === 'shared' });
    });
  });
}

/**
 * @param {number | null} code
 * @param {string | null} signal
 */
function reportEnd(code, signal) {
  console.error(`The local service has ended with ${signal ?? `exit code ${code}`}.`);
  process.exit(1);
}
