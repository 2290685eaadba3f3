/*
 * Picks an icon and a colour tone for a file by its extension and name. getFileIconTone sorts the
 * file into a group, and the table gives that group's look.
 */
import {
  File,
  FileArchive,
  FileImage,
  FileMusic,
  FilePlay,
  FileSpreadsheet,
  FileText,
  type LucideIcon,
  Presentation,
} from 'lucide-react';
import { getExtension } from '@/framework/format/files';
import { CardIcon, type CardIconTone } from '../cards/MessageCard';
import { type FileTone, getFileIconTone } from './fileKinds';

/**
 * The Record type makes a new FileTone without an entry a type error. An entry without a second
 * value leaves the tone to CardIcon.
 */
const LOOKS: Record<FileTone, [LucideIcon, CardIconTone?]> = {
  pdf: [FileText, 'danger'],
  doc: [FileText, 'info'],
  sheet: [FileSpreadsheet, 'success'],
  slide: [Presentation, 'caution'],
  archive: [FileArchive, 'warning'],
  audio: [FileMusic],
  video: [FilePlay],
  image: [FileImage],
  text: [FileText],
  default: [File],
};

export function FileTypeIcon({ extension, name }: { extension?: string; name?: string }) {
  const [icon, tone] = LOOKS[getFileIconTone(getExtension(extension, name))];
  return <CardIcon icon={icon} tone={tone} />;
}
