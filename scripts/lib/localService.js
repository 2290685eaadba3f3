import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { createInterface } from 'node:readline';
import { Refusal } from './run.js';

const USUAL_PORT = 4310;

export const SAMPLE_ACCOUNT = 'Sign in as "ann" with the password "sunny-day-1".';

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
 * Starts the built service as a child that ends with this process.
 * @param {string} program
 * @param {string[]} args
 * @returns {Promise<string>} its origin
 */
export async function startLocalService(program, args) {
  const child = spawn(process.execPath, [program, '--port', String(await choosePort()), ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  process.on('exit', () => child.kill());
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit());
  return new Promise((resolve, reject) => {
    child.on('exit', () => reject(new Refusal('The local service did not start.')));
    createInterface(child.stdout).on('line', (line) => {
      if (line.startsWith('ready ')) resolve(line.slice('ready '.length));
      else console.log(line);
    });
  });
}
