/*
 * Chooses the picture for a hit from its file extension, document type or drive type. The lookups
 * go through two maps and end in a fallback, so an unknown value still gets an icon.
 */
import { CodeXml, FileText, ImagePlay, Presentation, Sheet } from 'lucide-react';
import type { ReactNode } from 'react';
import { getExtension } from '@/framework/format/files';
import { CardIcon } from '@/messages/cards/MessageCard';
import { FileTypeIcon } from '@/messages/files/FileTypeIcon';
import type { DriveSearchHit } from '../service/searchRecords';

/**
 * Elements that several entries share are created once; React elements are immutable and can be
 * used in many places.
 */
const GENERIC = <FileTypeIcon />;
const DOCUMENT = <CardIcon icon={FileText} tone="info" />;
const SHEET = <CardIcon icon={Sheet} tone="success" />;
const HTML = <CardIcon icon={CodeXml} />;

/** Those that the icon of a file message doesn't tell apart. */
const EXT_ICONS = new Map([
  ['csv', SHEET],
  ['html', HTML],
  ['htm', HTML],
  ['gif', <CardIcon key="gif" icon={ImagePlay} />],
  ['svg', <FileTypeIcon key="svg" extension="png" />],
  ['webm', <FileTypeIcon key="webm" extension="mp4" />],
  ['ogg', <FileTypeIcon key="ogg" extension="mp3" />],
]);

const DOC_ICONS = new Map([
  ['doc', DOCUMENT],
  ['sheet', SHEET],
  ['html', HTML],
  ['board', <CardIcon key="board" icon={Presentation} tone="caution" />],
]);

export function fileIcon(name = ''): ReactNode {
  // Extensions missing from the map, such as "pdf", are left to FileTypeIcon, which gets the whole
  // name.
  return EXT_ICONS.get(getExtension('', name)) ?? <FileTypeIcon name={name} />;
}

export function docIcon(docType = ''): ReactNode {
  // An unknown type gets the generic icon here, whereas driveIcon falls back to the document icon.
  return DOC_ICONS.get(docType) ?? GENERIC;
}

export function driveIcon({ type, name, doc_type = '' }: DriveSearchHit): ReactNode {
  // The type is checked before the name, so a folder called "a.csv" doesn't get the icon of a
  // sheet.
  if (type === 'folder') return GENERIC;
  if (type !== 'doc') return fileIcon(name);
  return doc_type === 'html_ppt' ? (
    <CardIcon icon={Presentation} tone="caution" />
  ) : (
    (DOC_ICONS.get(doc_type) ?? DOCUMENT)
  );
}
