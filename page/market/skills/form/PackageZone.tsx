/*
 * Shows one PackageUpload and feeds it files, either dropped on the zone or picked through the
 * button. Both ways end in upload.choose, which ignores a file while another is in work and
 * otherwise checks it first. The upload notifies its listeners of changes, and the zone and the
 * progress line redraw from its fields; the only state kept here is the drag highlight.
 */
import { FileArchive, Upload } from 'lucide-react';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { FileChooser } from '@/framework/controls/FileChooser';
import { ProgressBar } from '@/framework/controls/ProgressBar';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { SKILL_PACKAGE_ACCEPT } from '../../rules/packageFile';
import type { PackageUpload } from './PackageUpload';
import './form.css';

interface PackageZoneProps {
  upload: PackageUpload;
  texts: {
    /** While no file is chosen. */
    title: string;
    /**
     * Comes back after a failed upload, since a failure also clears the file.
     */
    hint: string;
    /** After the package was read. */
    parsed: string;
    /** Names the file field. */
    select: string;
  };
}

/** Takes a package that is dropped or chosen. */
export function PackageZone({ upload, texts }: PackageZoneProps) {
  useListener(upload);
  const { t } = useI18n();
  const [isOver, setOver] = useState(false);
  const { file, parseTaskId } = upload;
  // Used just while a file is set without a task id, so the uploading text doesn't show for an
  // idle or failed upload.
  const state = t(upload.stage === 'parsing' ? 'skillMarket.upload.parsing' : 'skillMarket.upload.uploading');

  function drop(event: DragEvent) {
    event.preventDefault();
    setOver(false);
    // Of several files the first is taken. Dragged text carries no file and is ignored.
    const [dropped] = event.dataTransfer.files;
    if (dropped) void upload.choose(dropped);
  }

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its button does the same */}
      <div
        className="vz-package-zone"
        data-over={isOver || undefined}
        onDragOver={(event) => {
          // Browsers refuse a drop here unless the dragover event is cancelled.
          event.preventDefault();
          setOver(true);
        }}
        onDragLeave={() => setOver(false)}
        onDrop={drop}
      >
        {file ? <FileArchive aria-hidden /> : <Upload aria-hidden />}
        <div>
          <b>{file?.name ?? texts.title}</b>
          <p>{file ? (parseTaskId ? texts.parsed : state) : texts.hint}</p>
        </div>
        <ChooseButton upload={upload} label={texts.select}>
          {t(file ? 'skillMarket.upload.reuploadShort' : 'skillMarket.upload.selectFileAction')}
        </ChooseButton>
      </div>
      <UploadProgress upload={upload} />
    </>
  );
}

interface ChooseButtonProps {
  upload: PackageUpload;
  /** Names the file field. */
  label: string;
  /** Names the button, where its text is too short for that. */
  spoken?: string;
  children: ReactNode;
}

/**
 * It doesn't listen to the upload itself. The button is disabled and enabled again only when the
 * parent renders, so the parent has to follow the upload.
 */
export function ChooseButton({ upload, label, spoken, children }: ChooseButtonProps) {
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <VZButton
        size="sm"
        icon={<Upload />}
        aria-label={spoken}
        disabled={upload.isBusy}
        onClick={() => chooser.current?.click()}
      >
        {children}
      </VZButton>
      <FileChooser
        ref={chooser}
        accept={SKILL_PACKAGE_ACCEPT}
        aria-label={label}
        onChoose={(file) => void upload.choose(file)}
      />
    </>
  );
}

export function UploadProgress({ upload }: { upload: PackageUpload }) {
  useListener(upload);
  const { t } = useI18n();
  const { stage, progress } = upload;
  if (stage === 'uploading') {
    return (
      <div className="vz-package-progress">
        <span>{t('skillMarket.upload.uploadProgress')}</span>
        <span>{progress}%</span>
        <ProgressBar percent={progress} label={t('skillMarket.upload.progressBarAriaLabel')} />
      </div>
    );
  }
  // An idle or failed upload yields false, which React renders as nothing. Parsing reports no
  // percentage, so it gets a spinner in place of the bar.
  return (
    stage === 'parsing' && (
      <p className="vz-package-progress" role="status">
        <Spinner size="sm" />
        {t('skillMarket.upload.parsing')}
      </p>
    )
  );
}
