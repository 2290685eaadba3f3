import { beginDeed } from '@/framework/controls/deed';
import { useI18n } from '@/framework/text/I18nProvider';
import { type TextKey, t } from '@/framework/text/i18n';
import type { TextValues } from '@/framework/text/textTree';

const PREFIX = 'base.navRail.settingsCenter.';

type WithoutPrefix<Key> = Key extends `${typeof PREFIX}${infer Rest}` ? Rest : never;

/** The key of one of the centre's texts, without what they all begin with. */
export type SettingsKey = WithoutPrefix<TextKey>;

export function settingsT(key: SettingsKey, values?: TextValues): string {
  return t(`${PREFIX}${key}`, { values });
}

/** The same for a view, which is drawn again when the language changes. */
export function useSettingsT(): typeof settingsT {
  useI18n();
  return settingsT;
}

/** Call it before a setting is saved, and the answer when that fails. */
export function beginSaving(): () => void {
  const complain = beginDeed(`${PREFIX}value.saveFailed`);
  return () => complain();
}
