/*
 * Supplies the controls for a preview's header: a switch between the rendered and the source view,
 * and the buttons that act on the file. The switch keeps no state and reports the choice to its
 * parent. The buttons get their actions from `useFileActions`, while closing is left to the
 * caller.
 */
import { Download, SquareArrowOutUpRight, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { Segments } from '@/framework/controls/Segments';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PreviewFile } from '@/messages/files/previewFile';
import type { ViewMode } from '../renderer';
import { useFileActions } from '../useFileActions';
import './panel.css';

export function ViewModeSwitch({ value, onChange }: { value: ViewMode; onChange(mode: ViewMode): void }) {
  const { t } = useI18n();
  // `as const` keeps the two literal types, which `onChange` needs. Each mode is also the last
  // part of its label's text key, so a further mode needs a text of that name.
  const modes = ['preview', 'source'] as const;
  const options = modes.map((mode) => ({ value: mode, label: t(`base.filePreview.${mode}`) }));
  return <Segments ariaLabel={t('base.filePreview.view')} options={options} value={value} onChange={onChange} />;
}

interface FileButtonsProps {
  file: PreviewFile;
  /** Without it the file isn't offered to be opened elsewhere. */
  openLabel?: string;
  /** Stand before the download. */
  children?: ReactNode;
  onClose(): void;
}

/** The end of a preview's header. */
export function FileButtons({ file, openLabel, children, onClose }: FileButtonsProps) {
  const { t } = useI18n();
  // `pending` changes only the download button, which then shows as loading under another label.
  const { pending, download, open } = useFileActions(file);
  return (
    <>
      {openLabel && <IconButton icon={<SquareArrowOutUpRight />} label={openLabel} keepFocus onClick={open} />}
      {children}
      <IconButton
        icon={<Download />}
        label={t(pending ? 'base.htmlAttachment.preparing' : 'base.filePreview.download')}
        loading={pending}
        keepFocus
        onClick={download}
      />
      <IconButton icon={<X />} label={t('base.filePreview.close')} tooltip={false} onClick={onClose} />
    </>
  );
}
