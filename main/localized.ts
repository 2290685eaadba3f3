/** The shell's dialogs speak Chinese in any Chinese locale, and English in every other. */
export function localized<Copy>(locale: string, copy: { zh: Copy; en: Copy }): Copy {
  return locale.toLowerCase().startsWith('zh') ? copy.zh : copy.en;
}
