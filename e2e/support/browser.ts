import { type Browser, chromium } from 'playwright-core';
import { findChromium } from '../../scripts/lib/install.js';

const QUIET = ['--disable-background-networking', '--disable-component-update', '--disable-sync', '--disable-quic'];

/** Microphones that hum. A page still needs the permission. */
export const FAKE_DEVICES = '--use-fake-device-for-media-stream';

export function launchBrowser(): Promise<Browser> {
  return chromium.launch({ executablePath: findChromium(), args: [...QUIET, FAKE_DEVICES] });
}
