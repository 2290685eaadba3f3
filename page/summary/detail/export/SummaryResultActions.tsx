/*
 * Draws the copy and convert buttons below one result. Presses go to the `exporting` object that
 * the page's results share, and its keys come back as spinners on the buttons whose `resultKey`
 * matches.
 */
import { Copy, FileText } from 'lucide-react';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { isDocsConvertAvailable } from '../../service/calls/documents';
import { useDetail } from '../detailContext';
import type { ResultKey } from './ExportVM';

/** What can be done with a result's text, below it. */
export function SummaryResultActions({ resultKey, content }: { resultKey: ResultKey; content: string }) {
  const { t } = useI18n();
  const { exporting } = useDetail().actions;
  // The keys are plain fields of a lasting object, so without listening a spinner would neither
  // start nor stop.
  useListener(exporting);
  const canConvert = useRemoteConfig(isDocsConvertAvailable);
  // Stands below the hooks, since React needs the same hooks in each render and the text may go
  // from blank to filled.
  if (!content.trim()) return null;
  return (
    <div className="vz-summary-actions">
      <VZButton
        size="sm"
        variant="ghost"
        icon={<Copy />}
        loading={exporting.copyingKey === resultKey}
        onClick={() => void exporting.copy(content, resultKey)}
      >
        {t('summary.detail.copy')}
      </VZButton>
      {canConvert && (
        <VZButton
          size="sm"
          variant="ghost"
          icon={<FileText />}
          loading={exporting.convertingKey === resultKey}
          onClick={() => void exporting.convert(content, resultKey)}
        >
          {t('summary.detail.convertToDoc')}
        </VZButton>
      )}
    </div>
  );
}
