import { utf8Environment } from '@platform/linux/userEnvironment';
import { type Browser, chromium } from 'playwright-core';
import { findChromium, findWindowlessBrowser } from '../../scripts/lib/install.js';

const QUIET = ['--disable-background-networking', '--disable-component-update', '--disable-sync', '--disable-quic'];

/** Microphones that hum. A page still needs the permission. */
export const FAKE_DEVICES = '--use-fake-device-for-media-stream';

const FEATURES_OFF = [
  // Each new tab would bring two pages of the browser's own, for its address bar, and a process for nothing.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'SpareRendererForSitePerProcess',
  // Browsers without it need the page's own guard, which has its journeys here.
  'BlockingFocusWithoutUserActivation',
  // The driver's own list, which a second one replaces.
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
];

const SWITCHES = [
  ...QUIET,
  FAKE_DEVICES,
  `--disable-features=${FEATURES_OFF}`,
  // The driver asks where in the code each request began, for which a page would parse whole files a second time.
  '--js-flags=--no-enable-lazy-source-positions',
];

export function launchBrowser(program = findChromium()): Promise<Browser> {
  return chromium.launch({ executablePath: program, args: SWITCHES, env: utf8Environment() });
}

/**
 * The same engine at two thirds of the cost. It refuses microphones and notifications, whatever a profile allows, and
 * draws a tab with all its frames, and the next page in it, in one process.
 */
export const launchWindowlessBrowser = () => launchBrowser(findWindowlessBrowser());
