/*
 * Runs the benchmarks and turns their results into an exit code. Given exactly one name, the
 * process measures it itself and prints its table. Given none or several, it starts this same
 * script once per name, one after another, and sums up how they ended. The exit code is the only
 * thing that a child hands back to its parent, while its table goes straight to the shared
 * terminal.
 */
import { spawnSync } from 'node:child_process';
import { measure as cards } from './cards';
import { measure as channelSearch } from './channelSearch';
import { measure as chatClick } from './chatClick';
import { measure as connectorMarket } from './connectorMarket';
import { measure as contacts } from './contacts';
import { measure as conversation } from './conversation';
import { measure as conversationView } from './conversationView';
import { measure as farAway } from './farAway';
import { measure as forwardAndAlerts } from './forwardAndAlerts';
import { measure as groupPicker } from './groupPicker';
import { measure as idleWindow } from './idleWindow';
import { measure as imRoundTrip } from './imRoundTrip';
import { measure as mail } from './mail';
import { measure as pageStart } from './pageStart';
import { measure as preview } from './preview';
import { measure as searchRoutes } from './searchRoutes';
import { measure as settingsAndVoice } from './settingsAndVoice';
import { measure as sidebar } from './sidebar';
import { measure as skillMarket } from './skillMarket';
import { measure as skillPackage } from './skillPackage';
import { measure as streaming } from './streaming';
import { measure as summary } from './summary';
import { formatTable, isOverBudget, measureSlowness, onMachine } from './table';
import { measure as workingDay } from './workingDay';

/** `npm run bench` runs them all, one after another; `npm run bench -- <name>` only those named. */
const BENCHMARKS = {
  pageStart,
  farAway,
  imRoundTrip,
  forwardAndAlerts,
  groupPicker,
  contacts,
  conversation,
  conversationView,
  chatClick,
  searchRoutes,
  channelSearch,
  settingsAndVoice,
  sidebar,
  preview,
  streaming,
  cards,
  mail,
  summary,
  skillMarket,
  connectorMarket,
  skillPackage,
  idleWindow,
  workingDay,
};

/**
 * Differs from 1, with which Node ends after an uncaught error, so the parent can tell figures
 * over the limit from no figures.
 */
const OVER_BUDGET = 2;
/** No benchmark takes half as long, and one that waits for what never comes would wait for ever. */
const LONGEST_MS = 30 * 60_000;

/** Each in a process of its own, so that one that breaks or hangs takes nothing else along. */
function measureAll(names: string[]): number {
  // spawnSync blocks until the child has ended, so no two benchmarks compete for the processor.
  const ends = names.map((name) => {
    // A single name leads the child to measureOne. If the time runs out the child is killed and
    // its status is null, which counts as broken below.
    const { status } = spawnSync(process.execPath, [process.argv[1] ?? '', name], {
      stdio: 'inherit',
      timeout: LONGEST_MS,
    });
    return { name, status };
  });
  // Status 2 is left out, since that benchmark did print its table.
  const broken = ends.filter(({ status }) => status !== 0 && status !== OVER_BUDGET).map(({ name }) => name);
  if (broken.length > 0) console.error(`\nBroken, without figures: ${broken.join(', ')}`);
  // Over budget and broken both fail the whole run: ends of 0, 2 and 0 give 1.
  return ends.some(({ status }) => status !== 0) ? 1 : 0;
}

async function measureOne(name: string): Promise<number> {
  // Looks among the object's own entries, so a name such as "constructor" is refused and not found
  // on the prototype.
  const measure = new Map(Object.entries(BENCHMARKS)).get(name);
  if (!measure) throw new Error(`No benchmark "${name}". There are: ${Object.keys(BENCHMARKS).join(', ')}`);
  const slowness = await measureSlowness();
  const rows = onMachine(await measure(), slowness);
  console.log(`\n${formatTable(`${name} (limits in ms × ${slowness.toFixed(2)})`, rows)}`);
  return rows.some(isOverBudget) ? OVER_BUDGET : 0;
}

const chosen = process.argv.slice(2);
const [only = ''] = chosen;
// Ends the process even if a benchmark has left a connection or timer open.
process.exit(
  chosen.length === 1 ? await measureOne(only) : measureAll(chosen.length ? chosen : Object.keys(BENCHMARKS)),
);
