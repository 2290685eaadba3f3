import type { Service } from '../service';
import { table } from '../store/table';
import { documents, mayRead } from './documents';
import { forbidden, notFound } from './Refusal';

export interface DriveEntry {
  id: number;
  spaceId: string;
  ownerUid: string;
  /** Beside the owner. */
  readers: string[];
  type: 'folder' | 'blob' | 'doc';
  name: string;
  /** The names of the folders above it. */
  path: string[];
  updatedAt: string;
  /** Of a stored file: its bytes, and what can be read in it. */
  size?: number;
  text?: string;
  /** The document for which a "doc" stands. */
  documentId?: string;
}

export const driveEntries = table<DriveEntry>('driveEntries');

/** The entry of a document is as open as the document is now. */
export function mayReadEntry(service: Service, entry: DriveEntry, uid: string): boolean {
  if (!entry.documentId) return mayRead(entry, uid);
  const document = documents(service).get(entry.documentId);
  return document !== undefined && !document.deleted && mayRead(document, uid);
}

export function openDriveEntry(service: Service, uid: string, id: string): DriveEntry {
  const entry = driveEntries(service).get(id);
  if (!entry) throw notFound('file');
  if (!mayReadEntry(service, entry, uid)) throw forbidden();
  return entry;
}
