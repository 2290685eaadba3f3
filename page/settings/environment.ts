import { getDesktopIpcBridge, getDesktopNotificationBridge, isDesktopPowered } from '@/framework/desktop/desktopBridge';

export type OperatingSystem = 'android' | 'ios' | 'macos' | 'windows' | 'linux' | 'unknown';

/** Where the page runs, as far as the settings care. */
export interface RuntimeEnvironment {
  target: 'desktop' | 'web';
  os: OperatingSystem;
  /** "shellSettings": the shell can be asked for its own settings. */
  capabilities: ReadonlySet<'browserNotifications' | 'nativeNotifications' | 'shellSettings'>;
}

export interface EnvironmentProps {
  environment: RuntimeEnvironment;
}

/** In this order: Android calls itself Linux too, and an iPhone "like Mac OS X". */
const SYSTEMS = [
  [/android/i, 'android'],
  [/iphone|ipad|ios/i, 'ios'],
  [/mac/i, 'macos'],
  [/win/i, 'windows'],
  [/linux/i, 'linux'],
] as const;

function detectOperatingSystem(platform: string): OperatingSystem {
  return SYSTEMS.find(([name]) => name.test(platform))?.[1] ?? 'unknown';
}

export function detectRuntimeEnvironment(): RuntimeEnvironment {
  const browser: Navigator & { userAgentData?: { platform: string } } = navigator;
  const isDesktop = isDesktopPowered();
  const capabilities = [
    typeof Notification !== 'undefined' && ('browserNotifications' as const),
    getDesktopNotificationBridge() && ('nativeNotifications' as const),
    isDesktop && getDesktopIpcBridge() && ('shellSettings' as const),
  ];
  return {
    target: isDesktop ? 'desktop' : 'web',
    os: detectOperatingSystem(browser.userAgentData?.platform || browser.platform || browser.userAgent),
    capabilities: new Set(capabilities.flatMap((capability) => capability || [])),
  };
}
