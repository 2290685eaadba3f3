import { measure as cards } from './cards';
import { measure as channelSearch } from './channelSearch';
import { measure as chatClick } from './chatClick';
import { measure as connectorMarket } from './connectorMarket';
import { measure as contacts } from './contacts';
import { measure as conversation } from './conversation';
import { measure as conversationView } from './conversationView';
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
import { type BenchRow, formatTable, isOverBudget } from './table';
import { measure as workingDay } from './workingDay';

/** `npm run bench` runs them all, one after another; `npm run bench -- <name>` only those named. */
const BENCHMARKS = {
  pageStart,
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

const chosen = process.argv.slice(2);
const rows: BenchRow[] = [];
for (const [name, measure] of Object.entries(BENCHMARKS)) {
  if (chosen.length === 0 || chosen.includes(name)) rows.push(...(await measure()));
}
console.log(formatTable(rows));
process.exit(rows.some(isOverBudget) ? 1 : 0);
