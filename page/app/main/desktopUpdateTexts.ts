/*
 * Turns an error code from the desktop updater, with its message, into the text that the user
 * reads. A macOS install failure goes its own way, since its text is built from details found in
 * the message; other codes are looked up in a table of translation keys.
 */
import type { UpdateErrorCode } from '@shared/desktopRecords';
import { type TextKey, t } from '@/framework/text/i18n';

/**
 * The string keys let any code be looked up, while satisfies still checks the entries against
 * UpdateErrorCode.
 */
const ERROR_TEXTS = new Map<string, TextKey>([
  ['download-timeout', 'base.navRail.settingsPanel.updateError.downloadTimeout'],
  ['download-in-progress', 'base.navRail.settingsPanel.updateError.downloadInProgress'],
  ['updater-api-not-configured', 'base.navRail.settingsPanel.updateError.updaterApiNotConfigured'],
  ['no-pending-update', 'base.navRail.settingsPanel.updateError.noPendingUpdate'],
  ['check-failed', 'base.navRail.settingsPanel.updateError.checkFailed'],
  ['linux-appimage-path-unavailable', 'base.navRail.settingsPanel.updateError.linuxAppImagePathUnavailable'],
  ['package-verification-failed', 'base.navRail.settingsPanel.updateError.packageVerificationFailed'],
  ['updater-misconfigured', 'base.navRail.settingsPanel.updateError.updaterMisconfigured'],
  ['updater-permission-denied', 'base.navRail.settingsPanel.updateError.updaterPermissionDenied'],
  ['updater-architecture-mismatch', 'base.navRail.settingsPanel.updateError.updaterArchitectureMismatch'],
  ['update-failed', 'base.navRail.settingsPanel.updateError.updateFailed'],
] satisfies [UpdateErrorCode, TextKey][]);

/** The shell's own message stands in for a code that this page doesn't know. */
export function getDesktopUpdateErrorText(code: string, message: string): string {
  if (code === 'macos-install-failed') return getMacInstallErrorText(message);
  const key = ERROR_TEXTS.get(code);
  return key ? t(key) : message;
}

function getMacInstallErrorText(message: string): string {
  // From "Failed with code 12. See /Logs/My App/update.log" this takes 12 and the whole path,
  // spaces included. Without a match the empty array leaves both undefined, and the general text
  // is used.
  const [, code, path] = /code\s+([^.\s]+)\.\s+See\s+(.+)$/.exec(message) ?? [];
  return code && path
    ? t('base.navRail.settingsPanel.updateError.macosInstallFailedWithDetail', { values: { code, path } })
    : t('base.navRail.settingsPanel.updateError.macosInstallFailed');
}
