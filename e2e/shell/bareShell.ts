import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type InvokeChannel, IPC_OIDC_AUTHORIZE_START } from '@shared/channels';
import type { RequestArguments } from '@shared/desktopRecords';
import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { DesktopProgram } from '../support/DesktopProgram';
import type { Display } from '../support/display';
import { startSmallServer } from './smallServer';

const BARE_PAGE = `<!doctype html><meta charset="utf-8"><h1>Shell page</h1>
<script>document.documentElement.dataset.desktop = window.__POWERED_DESKTOP__</script>`;

/** The real shell around a page that does nothing by itself, with a small server as its service. */
export async function installBareShell({ display }: Display) {
  const service = await startSmallServer();
  const desktop = new DesktopProgram(service.origin, display);
  onTestFinished(() => desktop.uninstall());
  writeFileSync(join(desktop.pageFolder, 'index.html'), BARE_PAGE);
  return { service, desktop };
}

/** Makes a request as a script of the page would. */
export function invoke<C extends InvokeChannel>(
  page: Page,
  channel: C,
  ...values: RequestArguments<C>
): Promise<unknown> {
  return page.evaluate(`ipc.invoke(...${JSON.stringify([channel, ...values])})`);
}

/** From now on the page may leave its window, as it does for a sign-on. */
export async function startSignOn(page: Page, serviceOrigin: string): Promise<void> {
  await invoke(page, IPC_OIDC_AUTHORIZE_START, serviceOrigin, 'c1', 'corp', `${serviceOrigin}/authorize`);
}

/** Sets the window's address as a script of the page would. */
export async function leaveFor(page: Page, address: string): Promise<void> {
  await page.evaluate((href) => void setTimeout(() => location.assign(href)), address);
}
