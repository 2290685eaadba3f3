/*
 * Builds the page once before the tests with a test module added, serves it from a service of its
 * own, and gives the journeys that service in place of the worker's shared one.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { startTestService } from '@service/testing/testService';
import type { Plugin } from 'vite';
import { beforeAll } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { buildPage } from '../../scripts/lib/build.js';
import { test } from './journey';
import type { Service } from './profile';

/** Journeys on a page that is built with one more module, which `file` exports under `name`. */
export function journeyWithModule(file: URL, name: string, appconfig: JsonObject = {}) {
  const addModule: Plugin = {
    name: 'add-test-module',
    transform(code, id) {
      if (!id.endsWith('/page/app/modules.ts')) return null;
      // Both lines go to the end of the source, where `modules` can be pushed to. `name` is pasted
      // as code, so it has to be a valid identifier; the path is quoted as a string.
      return `${code}\nimport { ${name} } from ${JSON.stringify(fileURLToPath(file))};\nmodules.push(${name});`;
    },
  };

  let service: Service;
  beforeAll(async () => {
    const pageFolder = mkdtempSync(join(tmpdir(), 'zuno-test-page-'));
    await buildPage(pageFolder, [addModule]);
    service = await startTestService({ pageFolder });
    // Vitest runs the returned function after the tests. The service closes before the folder it
    // serves is deleted.
    return async () => {
      await service.close();
      rmSync(pageFolder, { recursive: true });
    };
  });

  return test.extend<{ service: Service }>({
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
    service: async ({}, use) => {
      // The service outlives a single test, so its data is reset first and the settings are
      // applied on top.
      await service.reset();
      await service.appconfig(appconfig);
      await use(service);
    },
  });
}
