// One start of the shell as far as the migration goes. Arguments: the application-data directory, and optionally the
// number of the change to the disk at which something goes wrong and what that is: "kill" or "disk-full".
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { cleanupStaleStaging, executeUserDataMigration } from '../executeMigration';
import { planUserDataMigration } from '../planMigration';

const [appData = '', faultyStep, fault] = process.argv.slice(2);
const CHANGES = [
  'chmodSync',
  'copyFileSync',
  'lutimesSync',
  'mkdirSync',
  'renameSync',
  'rmSync',
  'symlinkSync',
  'writeFileSync',
] as const;

let step = 0;
for (const name of CHANGES) {
  const change = fs[name];
  Reflect.set(fs, name, (...values: unknown[]) => {
    if (++step !== Number(faultyStep)) return Reflect.apply(change, fs, values);
    if (name === 'copyFileSync') fs.appendFileSync(String(values[1]), 'half a file');
    if (fault === 'kill') process.kill(process.pid, 'SIGKILL');
    throw new Error('ENOSPC: no space left on device');
  });
}
syncBuiltinESMExports();

const log = { info() {}, warn() {}, error() {} };
const plan = planUserDataMigration(appData, '穗澜', log);
cleanupStaleStaging(plan.stagingDir, log);
console.log(executeUserDataMigration(plan, { log }));
console.log(step);
