/*
 * Defines the shape and the defaults of the voice settings, and turns whatever lies in storage
 * into a complete, valid record. Normalizing never throws over a bad field: each known one falls
 * back by itself, so one broken value doesn't cost the user the others. The checks for addresses
 * and consent also stand alone, since the store applies the address check to each patch that it
 * writes.
 */
import { isSafeUrl } from '@/framework/format/security';
import { isJsonObject, type JsonObject } from '@/imClient/frames';

/** The version of the terms. A consent to any other doesn't count. */
export const VOICE_PROTOCOL_VERSION = '1.12';

/**
 * The type and the check at run time both come from this list, so a new shortcut is accepted from
 * storage once it is added here.
 */
export const validShortcuts = ['alt-right', 'shift-right', 'shift-left', 'disabled'] as const;
export const validModes = ['toggle', 'hold'] as const;

export type VoiceShortcut = (typeof validShortcuts)[number];
export type SpeakingMode = (typeof validModes)[number];

export interface LocalRecognition {
  localEnabled: boolean;
  localTimeoutMs: number;
  localProbeUrl: string;
  localTranscribeUrl: string;
}

export interface VoiceSettings extends LocalRecognition {
  enabled: boolean;
  /** Without a time when a migration has carried it over. */
  consent?: { protocolVersion: string; ackedAt: string | null; migratedFrom?: string };
  /** On every system but macOS. */
  shortcutWindows: VoiceShortcut;
  shortcutMacos: VoiceShortcut;
  speakingMode: SpeakingMode;
  /** Empty for the system's default. */
  microphoneDeviceId: string;
}

export const DEFAULT_VOICE_SETTINGS: Readonly<VoiceSettings> = {
  enabled: false,
  shortcutWindows: 'alt-right',
  shortcutMacos: 'alt-right',
  speakingMode: 'toggle',
  microphoneDeviceId: '',
  localEnabled: false,
  localTimeoutMs: 10_000,
  localProbeUrl: 'http://localhost:8787/',
  localTranscribeUrl: 'http://localhost:8787/v1/voice/transcribe',
};

/**
 * A patch by the user that names one of these fields keeps the old service's settings from being
 * taken over, even if the value stays the same.
 */
export const LOCAL_FIELDS = ['localEnabled', 'localTimeoutMs', 'localProbeUrl', 'localTranscribeUrl'] as const;

/**
 * The comparison is strict: the number 1.12 is no consent, the string '1.12' is. `ackedAt` isn't
 * looked at, so a consent carried over with null counts.
 */
export function hasConsent({ consent }: { consent?: unknown }): boolean {
  return isJsonObject(consent) && consent.protocolVersion === VOICE_PROTOCOL_VERSION;
}

export function normalizeLocalUrl(value: unknown, fallback: string): string {
  return typeof value === 'string' && isSafeUrl(value.trim()) ? new URL(value.trim()).href : fallback;
}

/**
 * Zero, negative numbers, NaN, Infinity and numeric strings all give the default of 10000.
 */
export function normalizeTimeout(value: unknown): number {
  const isSound = typeof value === 'number' && Number.isFinite(value) && value > 0;
  return isSound ? value : DEFAULT_VOICE_SETTINGS.localTimeoutMs;
}

/** Fields that this version doesn't know stay as they were stored. */
export function normalizeVoiceSettings(stored: JsonObject = {}): VoiceSettings {
  const defaults = DEFAULT_VOICE_SETTINGS;
  // One fallback serves both systems, which holds as long as their defaults are the same, now
  // 'alt-right'.
  const shortcut = (value: unknown) => validShortcuts.find((id) => id === value) ?? defaults.shortcutWindows;
  // The stored fields come first, so that the checked values after them win.
  return {
    ...stored,
    enabled: stored.enabled === true && hasConsent(stored),
    shortcutWindows: shortcut(stored.shortcutWindows),
    shortcutMacos: shortcut(stored.shortcutMacos),
    speakingMode: validModes.find((mode) => mode === stored.speakingMode) ?? defaults.speakingMode,
    microphoneDeviceId: typeof stored.microphoneDeviceId === 'string' ? stored.microphoneDeviceId : '',
    localEnabled: stored.localEnabled === true,
    localTimeoutMs: normalizeTimeout(stored.localTimeoutMs),
    localProbeUrl: normalizeLocalUrl(stored.localProbeUrl, defaults.localProbeUrl),
    localTranscribeUrl: normalizeLocalUrl(stored.localTranscribeUrl, defaults.localTranscribeUrl),
  };
}
