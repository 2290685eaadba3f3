import { useI18n } from '@/framework/text/I18nProvider';
import type { CellProps } from '../contracts';
import { SystemLine } from '../notices/SystemCell';
import { useSender } from '../sender';
import type { ScreenshotContent } from './screenshotContent';
import type { SummaryNotifyContent } from './summaryNotifyContent';

export function ScreenshotCell({ message }: CellProps) {
  useWording(message);
  return <SystemLine>{(message.content as ScreenshotContent).tipForSender(message.fromUID)}</SystemLine>;
}

export function SummaryNotifyCell({ message }: CellProps) {
  useWording(message);
  return <SystemLine>{(message.content as SummaryNotifyContent).tipForSender(message.fromUID)}</SystemLine>;
}

/** The content words its own sentence, which changes with the language and when the sender's name arrives. */
function useWording(message: CellProps['message']): void {
  useI18n();
  useSender(message);
}
