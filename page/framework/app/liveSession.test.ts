// @vitest-environment node
import { startTestService } from '@service/testing/testService';
import { expect, it, onTestFinished, vi } from 'vitest';
import { isImConnected } from '@/imClient/connectStatusListener';
import { currentImRuntime } from '../im/currentImRuntime';
import type { CommonDataSource } from '../registry/slots';
import { signInAgainst } from '../testing/serviceApp';
import { resetApp } from '../testing/testApp';
import { subscribeBus } from './bus';
import { ZERuv } from './ZERuv';

it('a signed-in page connects to the service, looks again after an outage, and a kick ends its session', async () => {
  const service = await startTestService();
  // Registered before the sign-in, so the service is closed even if a later step fails. The
  // application is reset first, while the service still runs.
  onTestFinished(async () => {
    resetApp();
    await service.close();
  });
  const { uid } = await signInAgainst(service, 'olive');
  const source: Partial<CommonDataSource> = {
    imConnectAddrs: async () => [service.imUrl],
    contactsSync: async () => [],
  };
  // Set before the start-up, because the address manager looks up `imConnectAddrs` here when it
  // needs an address.
  ZERuv.dataSource.commonDataSource = source as CommonDataSource;
  ZERuv.typingManager = { resetAll: vi.fn() };

  const lookAgain = vi.fn();
  onTestFinished(subscribeBus('vz:outdated', lookAgain));

  ZERuv.shared.startup({ loadLoginInfo: false });
  // Both halves must hold, so losing either one turns the poll below false.
  const connectedAndConfigured = () => isImConnected(currentImRuntime()) && ZERuv.remoteConfig.requestSuccess;
  await expect.poll(connectedAndConfigured, { timeout: 10_000 }).toBe(true);
  expect(ZERuv.typingManager.resetAll).toHaveBeenCalledOnce();

  await service.im('stop');
  await expect.poll(connectedAndConfigured).toBe(false);
  // Neither the first connection nor its loss may emit the event, so the single call counted below
  // belongs to the time after the service has come back.
  expect(lookAgain).not.toHaveBeenCalled();
  await service.im('start');
  await expect.poll(() => lookAgain.mock.calls.length, { timeout: 10_000 }).toBe(1);

  // The service ends the session from its side; the page calls no logout here, yet must end up
  // signed out.
  await service.im('kick', uid);
  await expect.poll(() => ZERuv.shared.isLogined(), { timeout: 10_000 }).toBe(false);
});
