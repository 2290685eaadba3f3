import { expect } from 'vitest';
import { test } from '../support/journey';
import { seriousFaults, withAxe } from './axe';
import { TOURS } from './screens';

for (const [name, { user, screens }] of Object.entries(TOURS)) {
  test(`axe finds nothing serious in ${name}`, async ({ newProfile, service }) => {
    const page = await withAxe(await newProfile({ user, reducedMotion: 'reduce' }));
    const faults: Record<string, string[]> = {};
    for (const [screen, open] of Object.entries(screens)) {
      await open(page, service);
      const found = await seriousFaults(page);
      if (found.length > 0) faults[screen] = found;
    }
    expect(faults).toEqual({});
  });
}
