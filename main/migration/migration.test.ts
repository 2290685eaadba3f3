/*
 * Tests the move from the former profile to the new one on real directories: planning, copying,
 * the count of failed attempts and the notices. Cases build an application-data directory, run one
 * or more starts on it and compare what is there before and after. Crashes and write errors at a
 * chosen change to the disk are tried in a child process; an ordinary start in this process then
 * has to finish the work.
 */
import { execFileSync, spawn } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  lstatSync,
  lutimesSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { outcomeOf, useChildScript } from '../testing/childScript';
import { scratchFolder, smallVolume } from '../testing/scratchDisk';
import { actualBreadcrumbFile, bumpBreadcrumb, readBreadcrumb } from './breadcrumb';
import { cleanupStaleStaging, executeUserDataMigration } from './executeMigration';
import { recordMigrationNotice, shouldShowMigrationNotice } from './migrationNotices';
import { decideLockLostAction, planUserDataMigration } from './planMigration';

const MARKER = '.migrated-from-pelmark';
const BREADCRUMB = '.migration-failed.json';
/**
 * Shared by the tests and not cleared between them, so an assertion on it may look only at the
 * latest call.
 */
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };

/** An application-data directory with these files. */
function appDataWith(files: Record<string, string>, appData = scratchFolder()): string {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(appData, name)), { recursive: true });
    writeFileSync(join(appData, name), content);
  }
  return appData;
}

/** A former profile with data, noise, a relative link and old times, and a new one that holds only a cache. */
function lifelikeAppData(): string {
  // `Local Storage/Cache` has the name of a cache, but is not at the top of the profile and so is
  // data; the top-level `Cache` is not.
  const appData = appDataWith({
    'Pelmark/Cookies': 'session',
    'Pelmark/Local Storage/Cache/000003.log': 'drafts',
    'Pelmark/Cache/data_0': 'noise',
    '穗澜/GPUCache/index': 'noise',
  });
  const oldDir = join(appData, 'Pelmark');
  // Relative to the link's own folder, so that a copied link leads to the copied `Cookies` and not
  // back to the former profile.
  symlinkSync('../Cookies', join(oldDir, 'Local Storage/current'));
  chmodSync(join(oldDir, 'Cookies'), 0o600);
  chmodSync(join(oldDir, 'Local Storage'), 0o700);
  // Times come last, because creating an entry changes the time of its directory. `lutimesSync`
  // sets a link's own time, not its target's. Each entry gets its own second: `Cookies`, third in
  // the sorted list, gets 1e9 + 2.
  for (const [index, name] of listAll(oldDir).entries()) lutimesSync(join(oldDir, name), 1e9, 1e9 + index);
  return appData;
}

function listAll(directory: string): string[] {
  return readdirSync(directory, { recursive: true, encoding: 'utf8' }).sort();
}

/** Content, kind, permissions and time of every entry but the top-level ones named. */
function snapshot(directory: string, ...ignored: string[]) {
  return listAll(directory)
    .filter((name) => !ignored.includes(name.split('/')[0] ?? ''))
    .map((name) => {
      const path = join(directory, name);
      const status = lstatSync(path);
      const content = status.isSymbolicLink() ? readlinkSync(path) : status.isFile() && readFileSync(path, 'hex');
      return { name, content, mode: status.mode, modified: status.mtimeMs };
    });
}

const planFor = (appData: string) => planUserDataMigration(appData, '穗澜', log);

/** One start of the lock holder. */
function start(appData: string): string {
  const plan = planFor(appData);
  cleanupStaleStaging(plan.stagingDir, log);
  return plan.action === 'migrate' ? executeUserDataMigration(plan, { log }) : (plan.reason ?? plan.action);
}

describe('the plan', () => {
  const data = { 'Pelmark/Local Storage/a': '' };
  const marker = { [`穗澜/${MARKER}`]: '' };
  const attempts = (count: number, folder = 'Pelmark/') => ({ [folder + BREADCRUMB]: `{"attempts":${count}}` });

  // `Crashpad` is noise in the former profile but may be in use in the new one, so there it blocks
  // the copy, while `lockfile` does not. In the fallback case the 3 beside the profile counts,
  // although the file inside says 1.
  it.each<[string, Record<string, string>, string, string?]>([
    ['a fresh installation', {}, 'none'],
    ['a file in place of the former profile', { Pelmark: '' }, 'none'],
    ['only noise, in any letter case', { 'Pelmark/CODE CACHE/a': '', 'Pelmark/SingletonLock': '' }, 'none'],
    ['data to carry over', data, 'migrate'],
    ['a new profile of caches', { ...data, '穗澜/Cache/a': '', '穗澜/lockfile': '' }, 'migrate'],
    ['a new profile with data', { ...data, '穗澜/Preferences': '' }, 'legacy', 'destination-occupied'],
    ['a new profile that may be in use', { ...data, '穗澜/Crashpad/a': '' }, 'legacy', 'destination-occupied'],
    ['a file in place of the new profile', { ...data, 穗澜: '' }, 'legacy', 'destination-unreadable'],
    ['a finished migration', { ...data, ...marker, ...attempts(3), '穗澜/Preferences': '' }, 'none'],
    ['a torn publish', { ...data, ...marker }, 'migrate'],
    ['a marker and nothing to copy', { 'Pelmark/Cache/a': '', ...marker }, 'none'],
    ['two failed attempts', { ...data, ...attempts(2) }, 'migrate'],
    ['three in the fallback', { ...data, ...attempts(1), ...attempts(3, '') }, 'legacy', 'too-many-failures'],
    ['a malformed breadcrumb', { ...data, [`Pelmark/${BREADCRUMB}`]: '{"attempts":"9"}' }, 'migrate'],
  ])('for %s', (_, files, action, reason) => {
    const appData = appDataWith(files);
    const before = snapshot(appData);
    const plan = planFor(appData);
    expect([plan.action, plan.reason]).toEqual([action, reason]);
    expect(decideLockLostAction(plan)).toBe(action === 'migrate' ? 'dialog-then-quit' : 'quit-now');
    expect(snapshot(appData)).toEqual(before);
  });

  it('stays on a former profile that it cannot inspect', () => {
    const appData = scratchFolder();
    // A link to itself makes `statSync` fail with ELOOP, even for a user whom permissions do not
    // stop.
    symlinkSync('Pelmark', join(appData, 'Pelmark'));
    expect(start(appData)).toBe('legacy');
    expect(log.error).toHaveBeenLastCalledWith(expect.stringContaining('(ELOOP)'), expect.any(Error));
  });
});

describe('the copy', () => {
  it('carries the data over with links, permissions and times, and leaves the former profile as it was', () => {
    const appData = lifelikeAppData();
    const { oldDir, newDir } = planFor(appData);
    // `data` is what the new profile must hold: everything but the top-level `Cache`. Both are
    // taken before the pipe is added, which must neither be copied nor stop the copy.
    const [before, data] = [snapshot(oldDir), snapshot(oldDir, 'Cache')];
    execFileSync('mkfifo', [join(oldDir, 'pipe')]);
    // The listing at the end finds just the two profiles, so a successful migration has to remove
    // this file.
    recordMigrationNotice(appData, 'destination-occupied');

    expect([start(appData), start(appData)]).toEqual(['done', 'none']);
    expect(snapshot(newDir, MARKER)).toEqual(data);
    expect(statSync(newDir).mode & 0o777).toBe(0o700);
    expect(readFileSync(join(newDir, MARKER), 'utf8')).toMatch(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/);
    expect(snapshot(oldDir, 'pipe')).toEqual(before);
    expect(readdirSync(appData).sort()).toEqual(['Pelmark', '穗澜']);
  });

  it('keeps both profiles when data appears in the new one after the planning', () => {
    const appData = lifelikeAppData();
    const plan = planFor(appData);
    // The plan still says `migrate`, so the execution has to look at the destination again. It
    // counts this as an attempt, and `GPUCache` survives because nothing is cleared first.
    appDataWith({ '穗澜/Preferences': 'mine' }, appData);
    expect(executeUserDataMigration(plan, { log })).toBe('skipped');
    expect(readdirSync(plan.newDir).sort()).toEqual(['GPUCache', 'Preferences']);
    expect(readBreadcrumb(plan.oldDir)).toEqual({ attempts: 1, lastAttemptAt: expect.any(String) });
  });

  it('gives up after three starts on a full volume, until the breadcrumb is deleted', ({ skip }) => {
    // With the ballast, 800,000 bytes are taken and a second `Cookies` would make 1,200,000, too
    // much for the volume. Without it the copy ends at 800,000 and fits.
    const files = { 'Pelmark/Cookies': 'x'.repeat(400_000), ballast: 'x'.repeat(400_000) };
    const appData = appDataWith(files, smallVolume(skip, 1_000_000));
    const { oldDir } = planFor(appData);
    for (const attempts of [1, 2, 3]) {
      expect(start(appData)).toBe('failed');
      expect(readBreadcrumb(oldDir)).toMatchObject({ attempts, lastError: expect.stringContaining('ENOSPC') });
      expect(readdirSync(appData).sort()).toEqual(['Pelmark', 'ballast']);
    }
    rmSync(join(appData, 'ballast'));
    expect(start(appData)).toBe('too-many-failures');
    rmSync(actualBreadcrumbFile(oldDir));
    expect(start(appData)).toBe('done');
  });

  const script = useChildScript(new URL('./testing/migratingProcess.ts', import.meta.url));
  // A separate process, since the kill and the patched `node:fs` would otherwise hit the test run
  // itself.
  const run = (...args: string[]) => outcomeOf(spawn(process.execPath, [script(), ...args]));

  it.each(['kill', 'disk-full'])(
    'leaves the new profile complete or absent after a %s at every step, and the next start finishes',
    { timeout: 60_000 },
    async (fault) => {
      // A run without a fault prints its outcome and then how many changes it made to the disk,
      // which is the number of steps to try.
      const steps = Number((await run(lifelikeAppData())).lines[1]);
      const published = new Set<boolean>();
      for (let step = 1; step <= steps; step++) {
        const appData = lifelikeAppData();
        const { oldDir, newDir, stagingDir } = planFor(appData);
        const [before, data] = [snapshot(oldDir), snapshot(oldDir, 'Cache')];

        const { killed, lines } = await run(appData, String(step), fault);
        const isPublished = existsSync(join(newDir, MARKER));
        published.add(isPublished);
        expect(killed).toBe(fault === 'kill');
        // A thrown error lets the process go on: it has to clear its own staging, and an error
        // after publication still ends in `done`. After a kill, the next start does the clearing.
        if (!killed) expect([lines[0], existsSync(stagingDir)]).toEqual([isPublished ? 'done' : 'failed', false]);
        // Before publication the new profile may exist, but with nothing in it apart from the old
        // `GPUCache`.
        if (existsSync(newDir)) expect(snapshot(newDir, MARKER, 'GPUCache')).toEqual(isPublished ? data : []);

        expect(start(appData), `step ${step}`).toBe(isPublished ? 'none' : 'done');
        expect(snapshot(newDir, MARKER)).toEqual(data);
        expect(snapshot(oldDir, BREADCRUMB)).toEqual(before);
        expect(existsSync(stagingDir)).toBe(false);
      }
      // Faults must have struck both before and after publication. A step count that failed to
      // parse would run no step, leave the set empty and fail here.
      expect(published).toEqual(new Set([false, true]));
    },
  );
});

it('counts attempts beside a former profile that cannot be written', () => {
  // A file where the folder should be: no breadcrumb can be written inside it, so it goes into the
  // parent directory, where the second bump must find the first.
  const appData = appDataWith({ Pelmark: '' });
  const oldDir = join(appData, 'Pelmark');
  bumpBreadcrumb(oldDir);
  bumpBreadcrumb(oldDir);
  expect(readBreadcrumb(oldDir)?.attempts).toBe(2);
  expect(actualBreadcrumbFile(oldDir)).toBe(join(appData, BREADCRUMB));
});

it('shows each notice once, also after a damaged file', () => {
  const appData = appDataWith({ '.zuno-migration-notices.json': 'not JSON' });
  expect(shouldShowMigrationNotice(appData, 'retry-exhausted')).toBe(true);
  // The repeated key adds nothing: a set keeps the first position, so the file lists two keys in
  // the order they were first recorded.
  for (const key of ['retry-exhausted', 'destination-occupied', 'retry-exhausted'] as const) {
    recordMigrationNotice(appData, key);
  }
  expect(shouldShowMigrationNotice(appData, 'retry-exhausted')).toBe(false);
  expect(shouldShowMigrationNotice(appData, 'destination-unreadable')).toBe(true);
  expect(readFileSync(join(appData, '.zuno-migration-notices.json'), 'utf8')).toBe(
    '{"shown":["retry-exhausted","destination-occupied"]}',
  );
});
