/*
 * Registers the summary texts, switches the locale without persisting it, and resolves once
 * loading is over.
 */
import { i18n } from '@/framework/text/i18n';
import { summaryTexts } from '../../texts/summaryTexts';

/** The feature's texts, in English: `beforeEach(loadTexts)`. */
export async function loadTexts(): Promise<void> {
  i18n.registerNamespace('summary', summaryTexts);
  i18n.setLocale('en-US', { persist: false });
  await i18n.loaded();
}
