// Older clients kept the voice settings on the service. They are taken over once, and never over a user's own choice.
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { ServerLocalVoiceConfig } from '../clients/voiceService';
import { DEFAULT_VOICE_SETTINGS, LOCAL_FIELDS, VOICE_PROTOCOL_VERSION, type VoiceSettings } from './voiceSettings';
import { voiceSettingsStore as store } from './voiceSettingsStore';

/**
 * The marker for the local settings decides by itself. Failing that, a record counts only when the
 * user has changed something in it, and then only where a field differs from its default: a stored
 * timeout of 10000 is no choice, 5000 is one.
 */
function hasExplicitLocalSettings(): boolean {
  if (store.isMarked('local-settings-user-configured')) return true;
  const stored = store.isMarked('user-configured') ? store.stored : undefined;
  return LOCAL_FIELDS.some((field) => {
    // A missing field, or one of another type such as the string '5' for the timeout, fails the
    // type check and isn't taken for a choice.
    const [value, byDefault] = [stored?.[field], DEFAULT_VOICE_SETTINGS[field]];
    return typeof value === typeof byDefault && value !== byDefault;
  });
}

export function needsLocalConfigMigration(): boolean {
  return !store.isMarked('legacy-local-config-migrated') && !hasExplicitLocalSettings();
}

export function migrateServerConfig(config: ServerLocalVoiceConfig = {}): void {
  const { enabled, timeout_ms, probe_url, transcribe_url } = config;
  // Unusable values leave no key behind, so a timeout of -1 keeps the present one. The store
  // checks the addresses when it writes them.
  const patch: Partial<VoiceSettings> = {
    ...(typeof enabled === 'boolean' && { localEnabled: enabled }),
    ...(typeof timeout_ms === 'number' && timeout_ms > 0 && { localTimeoutMs: timeout_ms }),
    ...(probe_url && { localProbeUrl: probe_url }),
    ...(transcribe_url && { localTranscribeUrl: transcribe_url }),
  };
  const isDue = needsLocalConfigMigration() && Object.keys(patch).length > 0;
  // With nothing to take over, the migration is marked as done too. Only a refused write leaves it
  // unmarked, so that a later call tries again.
  if (!isDue || store.setInternal(patch)) store.mark('legacy-local-config-migrated');
}

/** Whoever had the space's switch on gets voice input as it was then: with the left Shift key held. */
export function migrateLegacySpaceSetting(legacySwitch: unknown, spaceId: string): void {
  const marker = `legacy-space-setting-migrated.${encodeURIComponent(spaceId)}` as const;
  // Without a user the store's key is the one that no user owns, and the settings would land
  // there.
  if (!store.knowsUser || !spaceId || legacySwitch !== 1) return;
  // The marker holds for one space. A second space is stopped by the consent that the first
  // takeover has stored.
  if (store.isMarked('user-configured') || store.isMarked(marker) || showsUserContent(store.stored)) return;
  // Consent goes with the switch, because on the next read `enabled` counts only beside a consent
  // to the current version.
  const isStored = store.setInternal({
    enabled: true,
    consent: { protocolVersion: VOICE_PROTOCOL_VERSION, ackedAt: null, migratedFrom: 'legacy-space-setting' },
    shortcutWindows: 'shift-left',
    shortcutMacos: 'shift-left',
    speakingMode: 'hold',
  });
  if (isStored) store.mark(marker);
}

/**
 * A key field that is missing differs from its default as well, so a bare `{ localTimeoutMs: 10000
 * }` counts as the user's. A full record of defaults doesn't.
 */
function showsUserContent(stored: JsonObject | undefined): boolean {
  if (!stored) return false;
  const keyFields = ['shortcutWindows', 'shortcutMacos', 'speakingMode'] as const;
  return (
    isJsonObject(stored.consent) ||
    stored.enabled === true ||
    Boolean(stored.microphoneDeviceId) ||
    keyFields.some((field) => stored[field] !== DEFAULT_VOICE_SETTINGS[field])
  );
}
