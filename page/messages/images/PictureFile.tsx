/*
 * Offers a picture as a file, either as a card in a message or as a button within text. Both
 * derive name and extension in the same way, then send the result over the bus to open the
 * preview.
 */
import { bus } from '@/framework/app/bus';
import { getExtension } from '@/framework/format/files';
import type { Refusal } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import { DownloadButton, FileCard } from '../files/FileCard';
import { FileTypeIcon } from '../files/FileTypeIcon';
import './PictureFile.css';

interface PictureFileProps {
  src: string;
  name?: string;
  refusal?: Refusal;
}

/** What phones and scanners make, which most browsers can't draw. */
const FOREIGN_FORMAT = /\.(hei[cf]|tiff?)(?=$|[?#&])/i;

/**
 * The name is tried before the address, and the result is in lower case. The ending may be
 * followed by a query: `scan.TIFF?x=1` gives `tiff`. Without a match the result is undefined.
 */
export const foreignFormatOf = (src: string, name = '') =>
  (FOREIGN_FORMAT.exec(name) ?? FOREIGN_FORMAT.exec(src))?.[1]?.toLowerCase();

/** Stands for a picture that a chat doesn't draw. */
export function PictureFile({ src, name, refusal }: PictureFileProps) {
  const { t } = useI18n();
  const file = pictureFileOf(src, name || t('base.message.digest.image'), refusal);
  return (
    <FileCard
      name={file.name}
      extension={file.extension}
      remark={refusal === 'too-large' ? t('base.filePreview.largeFileTitle') : undefined}
      onOpen={() => bus.emit('vz:file-preview', file)}
    >
      <DownloadButton url={src} name={file.name} />
    </FileCard>
  );
}

/** The same inside a text. */
export function PictureFileLink({ src, name, refusal }: PictureFileProps & { name: string }) {
  const file = pictureFileOf(src, name, refusal);
  return (
    <button type="button" className="vz-picture-file" onClick={() => bus.emit('vz:file-preview', file)}>
      <FileTypeIcon extension={file.extension} name={file.name} />
      {file.name}
    </button>
  );
}

/** The preview goes by a file's extension, which an address can hide. */
function pictureFileOf(url: string, name: string, refusal?: Refusal) {
  // A refusal as vector outweighs any name; then come the foreign formats, the name's own
  // extension, and png as the last resort.
  const extension = refusal === 'vector' ? 'svg' : foreignFormatOf(url, name) || getExtension('', name) || 'png';
  // The extension is appended unless the name already has it, so `logo.png` refused as vector
  // becomes `logo.png.svg`.
  return { url, name: getExtension('', name) === extension ? name : `${name}.${extension}`, extension };
}
