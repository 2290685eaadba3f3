import { mkdirSync, readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { removeStaleArtifacts } from './staleArtifacts';
import { createTestHost } from './testing/testHost';

const HOUR_MS = 3_600_000;

function createAged(folder: string, hoursByName: Record<string, number>): void {
  for (const [name, hours] of Object.entries(hoursByName)) {
    const time = new Date(Date.now() - hours * HOUR_MS);
    mkdirSync(join(folder, name, 'content'), { recursive: true });
    utimesSync(join(folder, name), time, time);
  }
}

it('clears the update folder of day-old packages and of half files that this process did not write', async () => {
  const host = createTestHost(() => ({}));
  const kept = { 'a.deb': 99, 'b.rpm': 99, 'c.exe': 23, 'd.zip.download': 0, 'last-macos-update.log': 99 };
  const gone = { 'e.EXE': 25, 'f.zip': 25, 'g.dmg': 25, 'h.AppImage': 25, 'i.processes': 25, 'install-j': 25 };
  createAged(host.updateFolder, { ...kept, ...gone, 'k.zip.download': 2 });
  await removeStaleArtifacts(host);
  expect(readdirSync(host.updateFolder).sort()).toEqual(Object.keys(kept));
});

it('keeps a macOS backup for a day from the swap, however old the bundle itself is', async () => {
  const host = createTestHost((home) => ({ system: 'macos', execPath: join(home, 'A.app/Contents/MacOS/a') }));
  createAged(host.home, { 'A.app': 0, 'A.app.previous-update': 999, 'A.app.update-in-progress': 25 });
  await removeStaleArtifacts(host);
  expect(readdirSync(host.home).sort()).toEqual(['A.app', 'A.app.previous-update', 'updates']);

  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 25 * HOUR_MS);
  await removeStaleArtifacts(host);
  expect(readdirSync(host.home).sort()).toEqual(['A.app', 'updates']);
});

it('keeps a backup image that is the only program left', async () => {
  const host = createTestHost((home) => ({ env: { APPIMAGE: join(home, 'a.AppImage') } }));
  createAged(host.home, { 'a.AppImage.previous-update': 999 });
  await removeStaleArtifacts(host);
  expect(readdirSync(host.home)).toContain('a.AppImage.previous-update');
});
