import { safeLocalStorage } from '@/framework/session/safeStorage';
import { defaultOnboardingConfig, type OnboardingConfig } from './config';

/** One flag for the whole installation: it belongs to no user or space, and signing out leaves it. */
export const ONBOARDING_SEEN_STORAGE_KEY = 'zuno:onboarding:seen';
const SEEN = 'seen';

export function shouldShowOnboarding(
  config: OnboardingConfig,
  storage: Pick<Storage, 'getItem'> = safeLocalStorage,
): boolean {
  return config.enabled && storage.getItem(ONBOARDING_SEEN_STORAGE_KEY) !== SEEN;
}

export function markOnboardingSeen(): void {
  safeLocalStorage.setItem(ONBOARDING_SEEN_STORAGE_KEY, SEEN);
}

/** Whether the main window opens under the onboarding. */
export function shouldGateMainOnboarding(): boolean {
  try {
    // Not the safe storage, where blocked reads as empty: the onboarding would come again at every start.
    return shouldShowOnboarding(defaultOnboardingConfig, localStorage);
  } catch {
    return false;
  }
}
