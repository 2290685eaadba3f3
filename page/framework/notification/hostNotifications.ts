// A host that embeds the page may decide what alerts do. The client itself installs none and follows its own rules.

interface HostPreferences {
  version: 1;
  desktopNotifications: boolean;
  soundNotifications: boolean;
  /** Whether quick mute silences only popups, or the sound too. */
  quickMuteScope: 'popup' | 'all';
}

interface ProviderContext {
  provider: { getPreferences(): Promise<unknown> };
  disposed: boolean;
}

export interface HostNotificationDecision {
  showPopup: boolean;
  playSound: boolean;
  /** To be asked again right before alerting: the provider may have gone meanwhile. */
  isCurrent?(): boolean;
}

const SILENCE: HostNotificationDecision = { showPopup: false, playSound: false };

let installed: ProviderContext | undefined;

/** Replaces an earlier provider, and answers how to dispose of this one. @public */
export function installNotificationProvider(provider: ProviderContext['provider']): () => void {
  const context = { provider, disposed: false };
  installed = context;
  return () => {
    context.disposed = true;
    if (installed === context) installed = undefined;
  };
}

export function hasNotificationProvider(): boolean {
  return installed !== undefined;
}

/** Nothing without a provider. One that fails, or answers nonsense, neither shows nor sounds. */
export async function getHostNotificationDecision(
  getQuickMute: () => { active: boolean } | Promise<{ active: boolean }>,
): Promise<HostNotificationDecision | undefined> {
  if (!installed) return undefined;
  try {
    const { desktopNotifications, soundNotifications, quickMuteScope, isCurrent } =
      await resolveNotificationPolicy(installed);
    const { active } = await getQuickMute();
    if (!isCurrent()) return SILENCE;
    return {
      showPopup: desktopNotifications && !active,
      playSound: soundNotifications && (!active || quickMuteScope === 'popup'),
      isCurrent,
    };
  } catch {
    return SILENCE;
  }
}

async function resolveNotificationPolicy(context: ProviderContext) {
  const isCurrent = () => installed === context && !context.disposed;
  const preferences = await context.provider.getPreferences();
  if (!isCurrent()) throw new Error('Notification provider disposed');
  if (!isValidPreferences(preferences)) throw new Error('Invalid host notification preferences');
  return { ...preferences, isCurrent };
}

function isValidPreferences(value: unknown): value is HostPreferences {
  const given: Partial<Record<keyof HostPreferences, unknown>> = Object(value);
  return (
    given.version === 1 &&
    typeof given.desktopNotifications === 'boolean' &&
    typeof given.soundNotifications === 'boolean' &&
    (given.quickMuteScope === 'popup' || given.quickMuteScope === 'all')
  );
}
