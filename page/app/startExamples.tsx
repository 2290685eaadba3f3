import ControlExamples from '@/framework/examples/ControlExamples';
import { renderPage } from './renderPage';

/** The development build's page of controls. */
export function startExamples(): Promise<void> {
  return renderPage(<ControlExamples />);
}
