import ControlExamples from '@/framework/examples/ControlExamples';
import { loadBaseTexts } from '@/framework/text/i18n';
import { renderPage } from './renderPage';

/** The development build's page of controls. */
export async function startExamples(): Promise<void> {
  await loadBaseTexts();
  renderPage(<ControlExamples />);
}
