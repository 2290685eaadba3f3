/*
 * Starts the service from the command line and prints one line that a calling program can wait
 * for: "ready" with the origin, or "shared" with the origin of the service that already uses the
 * data folder. Anything else that goes wrong is written to the error output with the usage, and
 * the exit code is 1.
 */
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { type ServiceOptions, startService } from './startService';
import { FolderInUse } from './store/folderLock';

const USAGE =
  'Options: [--port <n>] [--host <address>] [--data <folder> [--share]] [--page <folder>] [--control] [--sso] [--no-sample]';

function readOptions(): ServiceOptions {
  // Throws on an unknown option or a missing value, which ends in the usage text, as the options
  // are read inside the `try`.
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '4310' },
      host: { type: 'string' },
      data: { type: 'string' },
      share: { type: 'boolean' },
      page: { type: 'string', default: join(dirname(fileURLToPath(import.meta.url)), '..', 'page') },
      control: { type: 'boolean' },
      sso: { type: 'boolean', default: false },
      'no-sample': { type: 'boolean' },
    },
  });
  if (!/^\d+$/.test(values.port)) throw new Error(`"${values.port}" is not a port number.`);
  return {
    port: Number(values.port),
    host: values.host,
    dataFolder: values.data,
    pageFolder: values.page,
    control: values.control,
    sso: values.sso,
    sample: !values['no-sample'],
  };
}

try {
  const running = await startService(readOptions());
  // Closes in good order on the first signal. As each handler runs once, repeating the signal ends
  // the process at once.
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => void running.close());
  console.log(`ready ${running.origin}`);
} catch (error) {
  // Looked up in the raw arguments, because the parsed options are out of reach here. This case
  // counts as success.
  if (error instanceof FolderInUse && error.origin && process.argv.includes('--share')) {
    console.log(`shared ${error.origin}`);
  } else {
    console.error(`The service could not start: ${error instanceof Error ? error.message : error}\n${USAGE}`);
    // Sets the code without calling `exit`, so the message can still be written out in full.
    process.exitCode = 1;
  }
}
