/*
 * Decides which shortcut applies on the user's system, whether a key event is that shortcut, and
 * how it is labelled. The system is reduced to one of two families first, and that family then
 * picks the settings field and the name of the key. Nothing here keeps state.
 */
import { t } from '@/framework/text/i18n';
import type { SpeakingMode, VoiceSettings, VoiceShortcut } from './voiceSettings';

/** The two families of keyboards. */
export type VoiceOs = 'macos' | 'windows';

const LEFT_KEY = 1;

/** Without a known system the user agent decides. */
export function getVoiceOs(os = 'unknown'): VoiceOs {
  // A named system wins over the user agent: 'linux' gives 'windows' even if the agent mentions a
  // Mac.
  const isApple = os === 'macos' || (os === 'unknown' && /Mac|iPhone|iPad/i.test(navigator.userAgent));
  return isApple ? 'macos' : 'windows';
}

export function getVoiceShortcut(settings: VoiceSettings, os: VoiceOs): VoiceShortcut {
  return os === 'macos' ? settings.shortcutMacos : settings.shortcutWindows;
}

export function shouldShowVoiceShortcuts(settings: VoiceSettings, os: VoiceOs): boolean {
  return settings.enabled && getVoiceShortcut(settings, os) !== 'disabled';
}

/**
 * 'disabled' matches no event, since it falls through to the last comparison. A Shift event
 * without a code counts as the right key unless its location is 1, so location 0 matches too.
 */
export function voiceShortcutMatches(
  { code, key, location }: Pick<KeyboardEvent, 'code' | 'key' | 'location'>,
  shortcut: VoiceShortcut,
): boolean {
  if (shortcut === 'alt-right') return code === 'AltRight';
  if (shortcut === 'shift-left') return code === 'ShiftLeft';
  // Some input methods report the right Shift key without its code.
  return shortcut === 'shift-right' && (code === 'ShiftRight' || (key === 'Shift' && !code && location !== LEFT_KEY));
}

export function voiceShortcutLabel(shortcut: VoiceShortcut, os: VoiceOs): string {
  const names = {
    'alt-right': os === 'macos' ? 'rightOption' : 'rightAlt',
    'shift-right': 'rightShift',
    'shift-left': 'leftShift',
    disabled: 'disabled',
  } as const;
  return t(`base.navRail.settingsCenter.value.${names[shortcut]}`);
}

export function voiceModeLabel(mode: SpeakingMode): string {
  return t(`base.navRail.settingsCenter.value.${mode}`);
}
