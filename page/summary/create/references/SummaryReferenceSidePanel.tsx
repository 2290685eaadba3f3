/*
 * Shows the present text of the summary that a conversation builds upon. The outer component
 * decides whether there is a panel and for which task; the inner one creates the view model, which
 * loads the text when it mounts and drops a late answer when it goes.
 */
import { X } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CitationText } from '../../citations/CitationText';
import { ReferencePreview } from './ReferencePreview';
import './references.css';

interface SummaryReferenceSidePanelProps {
  /** Of the element, for the control that opens and closes it. */
  id?: string;
  /** Nothing is drawn without one. */
  taskId: number | undefined;
  /**
   * The panel doesn't hide itself. The caller does that, by passing no task.
   */
  onClose(): void;
}

/** An earlier summary, beside the conversation that builds upon it. */
export function SummaryReferenceSidePanel({ taskId, ...props }: SummaryReferenceSidePanelProps) {
  // The key gives another task a new panel and view model, so the last summary's text never stands
  // under the new one.
  return taskId === undefined ? null : <Panel key={taskId} taskId={taskId} {...props} />;
}

function Panel({ id, taskId, onClose }: SummaryReferenceSidePanelProps & { taskId: number }) {
  const { t } = useI18n();
  // Success clears the error, and a failure is ignored once there is a preview. So the body shows
  // exactly one of text, error and skeleton.
  const { preview, error } = useViewModel(() => new ReferencePreview(taskId));
  // `||` rather than `??`, so that an empty title falls back to the general one too.
  const title = preview?.title || t('summary.chatReference.previewTitle');
  return (
    <aside id={id} className="vz-reference-panel" aria-label={title}>
      <header data-desktop-chrome="header">
        <h3>
          <CutText>{title}</CutText>
        </h3>
        <IconButton icon={<X />} label={t('summary.chatReference.closePreview')} onClick={onClose} />
      </header>
      <div className="vz-reference-panel__body">
        <p className="vz-reference-panel__hint">{t('summary.chatReference.previewLatestHint')}</p>
        {preview && <CitationText content={preview.content} />}
        {error && <EmptyState error title={t(`summary.chatReference.${error}`)} />}
        {!preview && !error && <Skeleton label={t('summary.common.loading')} face={0} />}
      </div>
    </aside>
  );
}
