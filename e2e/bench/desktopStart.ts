// The desktop program beside an empty window of the same browser, both on a virtual display.
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { DeviceFlag } from '@/imClient/frames';
import { findChromium } from '../../scripts/lib/install.js';
import { stageDesktop } from '../../scripts/lib/stage.js';
import { startDisplay } from '../support/display';
import type { Service } from '../support/profile';
import { type BenchRow, median } from './table';

const START_RUNS = 9;
const MEMORY_RUNS = 3;
/** After this, what a window fetches ahead is there. */
const SETTLED_AFTER_MS = 5000;

const BROWSER_OPTIONS = ['--no-first-run', '--password-store=basic', '--ozone-platform=x11', '--no-sandbox'];

/**
 * Travels into the page as JSON, so its fields have to be plain data.
 */
interface Watch {
  /** Where to report that the last of these elements is there. The others are clicked as they appear. */
  reportTo: string;
  /**
   * Selectors in the order in which they are awaited. The script in the page takes them off the
   * front as they are found.
   */
  steps: string[];
  /** Fields of a stored session. */
  session?: Record<string, string>;
  /** Further entries of local storage. */
  storage?: Record<string, string>;
}

/** Runs in the page, before its own scripts, so that no driver has to be connected to the window. */
function watch({ reportTo, steps, session = {}, storage = {} }: Watch): void {
  const sid = new URL(location.href).searchParams.get('sid');
  // The key is the field's name followed by the sid of the address: "uid" with sid 7 becomes
  // "uid7".
  for (const [field, value] of Object.entries(session)) localStorage.setItem(field + sid, value);
  Object.assign(localStorage, storage);
  const look = () => {
    // With no steps left or given, the html element stands in, so the report goes out at the first
    // look.
    const element = document.querySelector<HTMLElement>(steps[0] ?? 'html');
    if (element) steps.shift();
    // The timer puts the report after the frame in which the element was found. The listener may
    // be of another origin, and no-cors lets the request go out without its consent; the answer is
    // not read.
    if (element && steps.length === 0) setTimeout(() => fetch(reportTo, { mode: 'no-cors' }));
    else requestAnimationFrame(look);
    // Found elements were shifted off above, so for two steps A and B, A leaves B in the list and
    // is clicked, while B leaves it empty and is reported unclicked.
    if (steps.length > 0) element?.click();
  };
  requestAnimationFrame(look);
}

/**
 * The function is sent as its source text, so `watch` must not use anything from this module's
 * scope.
 */
const watching = (what: Watch) => `(${watch})(${JSON.stringify(what)});`;

/** Serves the empty page and hears what the pages report. */
async function startListener() {
  // Holds one waiter at a time: a new nextReport replaces the last, and a report that nobody waits
  // for has no effect.
  let heard = () => {};
  const server = createServer(({ url }, response) => {
    if (url === '/report') heard();
    const script = watching({ reportTo: '/report', steps: ['p'] });
    response.setHeader('content-type', 'text/html').end(`<!doctype html><p>empty</p><script>${script}</script>`);
  });
  // Port 0 lets the system choose a free one, which is known once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    nextReport: () =>
      new Promise<void>((resolve) => {
        heard = resolve;
      }),
    close: () => server.close(),
  };
}

/** The program and all that it has started. */
function processesOf(program: number): number[] {
  const parents = readdirSync('/proc').flatMap((id) => {
    try {
      const status = Number(id) && readFileSync(`/proc/${id}/stat`, 'utf8');
      // The name in parentheses may itself contain spaces or parentheses, so the fields are
      // counted from the last one. "812 (a b) S 640 …" leaves "S 640 …", and the second field is
      // the parent, 640. Entries of /proc that are not numbers give nothing.
      return status ? [[Number(id), Number(status.slice(status.lastIndexOf(')') + 2).split(' ')[1])] as const] : [];
    } catch {
      // A process may end between the listing and the reading, and is then left out.
      return [];
    }
  });
  const found = new Set([program]);
  // A Set that grows while it is iterated also visits what was added, so grandchildren are found
  // whatever the order of the list.
  for (const parent of found) for (const [id, itsParent] of parents) if (itsParent === parent) found.add(id);
  return [...found];
}

/** What these processes take on a machine of their own: other runs of the same program files make nothing cheaper. */
function memoryMB(processes: number[]): number {
  let own = 0;
  const files = new Map<string, number>();
  for (const id of processes) {
    const rollup = readFileSync(`/proc/${id}/smaps_rollup`, 'utf8');
    // Anonymous and shared memory enter by their proportional share, so what several of these
    // processes share is not counted several times.
    for (const [, size] of rollup.matchAll(/^Pss_(?:Anon|Shmem): +(\d+)/gm)) own += Number(size);
    // Picks the mappings with an inode and a path, that is those of files, with their offset,
    // resident size and anonymous part.
    const mappings = readFileSync(`/proc/${id}/smaps`, 'utf8').matchAll(
      /^\S+ \S+ (\S+) \S+ [1-9]\d* +(\/.*)\n(?:\w.*\n)*?Rss: +(\d+) kB\n(?:\w.*\n)*?Anonymous: +(\d+)/gm,
    );
    for (const [, offset, file, resident, changed] of mappings) {
      const key = `${file} ${offset}`;
      // Pages that a process has changed are anonymous and already counted in `own`. The rest of a
      // file's part is shared and counts once, at its largest: 900 kB with 100 changed in one
      // process and 700 with none in another give 800.
      files.set(key, Math.max(files.get(key) ?? 0, Number(resident) - Number(changed)));
    }
  }
  return [...files.values()].reduce((sum, size) => sum + size, own) / 1000;
}

/**
 * Compares two staged copies of the program with an empty app window, first by start time and then
 * by memory. `install` puts the watching script into a copy's page, `run` starts a program and
 * waits for that script's report, and `compare` alternates the runs. The service belongs to the
 * caller; the folder, listener and display are made and removed here.
 */
export async function measureDesktop(service: Service): Promise<BenchRow[]> {
  const home = mkdtempSync(join(tmpdir(), 'zuno-bench-'));
  const [listener, { display, stop }] = await Promise.all([startListener(), startDisplay()]);

  /** Each program keeps its profile from run to run. */
  async function run<Figure>(
    name: string,
    [program = '', ...args]: string[],
    measure: (child: ChildProcess, startedAt: number) => Figure | Promise<Figure>,
  ): Promise<Figure> {
    // Asked for before the program starts, so that no report can come too early to be heard.
    const reported = listener.nextReport();
    const env = { PATH: process.env.PATH, LANG: 'en_US.UTF-8', DISPLAY: display, HOME: join(home, name) };
    const startedAt = performance.now();
    const child = spawn(program, args, { env, stdio: 'ignore' });
    const ended = once(child, 'exit');
    // A program that ends without reporting fails the run instead of leaving it waiting. The later
    // exit after kill rejects as well, but the race is settled by then and has taken care of it.
    await Promise.race([reported, ended.then(() => Promise.reject(new Error(`${name} ended before it was ready`)))]);
    const figure = await measure(child, startedAt);
    child.kill();
    // The next run of this name uses the same profile, so this one has to be gone first.
    await ended;
    return figure;
  }

  function install(name: string, what: Omit<Watch, 'reportTo'>): string[] {
    const program = stageDesktop(join(home, name, 'program'), service.origin);
    const page = join(home, name, 'program/page');
    writeFileSync(join(page, 'watch.js'), watching({ reportTo: `${listener.origin}/report`, ...what }));
    const entry = readFileSync(join(page, 'index.html'), 'utf8');
    // Placed first in the head, so that the stored session and settings are there when the page's
    // own scripts run.
    writeFileSync(join(page, 'index.html'), entry.replace('<head>', '<head><script src="/watch.js"></script>'));
    return [process.execPath, program];
  }

  const emptyWindow = [
    findChromium() ?? 'chromium',
    `--user-data-dir=${join(home, 'empty/profile')}`,
    ...BROWSER_OPTIONS,
    `--app=${listener.origin}/empty`,
  ];
  const timeOf = (_: ChildProcess, startedAt: number) => performance.now() - startedAt;
  const memoryOf = ({ pid = 0 }: ChildProcess) => pause(SETTLED_AFTER_MS).then(() => memoryMB(processesOf(pid)));

  /** By turns, so that both feel the same of whatever else the machine does. The first run fills the profiles. */
  async function compare(runs: number, name: string, command: string[], measure: typeof timeOf | typeof memoryOf) {
    const figures: [own: number, empty: number][] = [];
    // One round more than asked for: 9 runs make 10 rounds, and the slice below drops the first.
    for (let count = 0; count <= runs; count++) {
      figures.push([await run(name, command, measure), await run('empty', emptyWindow, measure)]);
    }
    const measured = figures.slice(1);
    return { value: median(measured.map(([own]) => own)), baseline: median(measured.map(([, empty]) => empty)) };
  }

  try {
    // A single step, so nothing is clicked: the appearance of the password field is the report.
    const signIn = install('sign-in', { steps: ['input[type=password]'] });
    const { uid, token, name } = await service.signIn('ann', DeviceFlag.desktop);
    // Opens the chat by a click on its row and reports at the first message. The memory is then
    // read after the settling time.
    const chat = install('chat', {
      steps: ['[data-page-id] li [title="Launch"]', '[data-message-seq]'],
      session: { uid, token, name, login_provider: 'local', device_flag: String(DeviceFlag.desktop) },
      storage: { 'zuno:onboarding:seen': 'seen', vz_sidebar_active_tab: 'recent' },
    });
    return [
      {
        what: 'Desktop program to usable sign-in (empty app window)',
        ...(await compare(START_RUNS, 'sign-in', signIn, timeOf)),
        unit: 'ms',
        budget: 2.3,
      },
      {
        what: 'Desktop program’s memory, open chat (empty app window)',
        ...(await compare(MEMORY_RUNS, 'chat', chat, memoryOf)),
        unit: 'MB',
        budget: 1.5,
      },
    ];
  } finally {
    await stop();
    listener.close();
    // Tries again for a while if files in the folder are still being released.
    rmSync(home, { recursive: true, force: true, maxRetries: 10 });
  }
}
