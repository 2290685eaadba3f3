import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { TestService } from '@service/testing/testService';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { onTestFinished } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { closeAllOverlays } from '@/framework/controls/overlays';
import { currentImRuntime, replaceImRuntime } from '@/framework/im/currentImRuntime';
import type { OverlayHost } from '@/framework/registry/slots';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { resetApp } from '@/framework/testing/testApp';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { connectLiveIm, createLiveIm } from '@/imClient/testing/liveIm';
import { forwardPickerCode } from '../forward/ForwardPickerPresentation';
import { VZBase } from '../VZBase';

/** The overlay host of a user in Acme, connected to the local service, until the test ends. */
export async function hostPage(service: TestService, uid: string, content?: ReactNode): Promise<OverlayHost> {
  onTestFinished(() => {
    cleanup();
    closeAllOverlays();
    resetApp();
  });
  replaceImRuntime(createLiveIm(service.imUrl, await signInAgainst(service, uid, SAMPLE_SPACES.acme)));
  ZERuv.shared.deviceId = 'test device';
  new DataSourceModule().init();
  const im = currentImRuntime();
  await Promise.all([connectLiveIm(im), forwardPickerCode.load()]);
  im.conversationManager.conversations = (await im.config.provider.syncConversationsCallback?.()) ?? [];
  render(<VZBase onContext={(host) => (ZERuv.shared.baseContext = host)}>{content}</VZBase>);
  return ZERuv.shared.baseContext as OverlayHost;
}

export async function click(role: string, name: string | RegExp): Promise<void> {
  fireEvent.click(await screen.findByRole(role, { name }, { timeout: 5000 }));
}
