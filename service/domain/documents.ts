import type { Service } from '../service';
import { table } from '../store/table';
import { forbidden, notFound, Refusal } from './Refusal';

export type DocumentKind = 'doc' | 'board' | 'sheet' | 'html';

export interface Document {
  id: string;
  spaceId: string;
  ownerUid: string;
  /** Beside the owner. */
  readers: string[];
  kind: DocumentKind;
  title: string;
  /** A line for each paragraph, note on a board or row of a sheet; tabs part the cells of a row. */
  text: string;
  updatedAt: string;
  deleted?: boolean;
}

export const documents = table<Document>('documents');

export function getDocument(service: Service, id: string): Document {
  const document = documents(service).get(id);
  if (!document) throw notFound('document');
  return document;
}

export function mayRead({ ownerUid, readers }: Pick<Document, 'ownerUid' | 'readers'>, uid: string): boolean {
  return uid === ownerUid || readers.includes(uid);
}

export function openDocument(service: Service, uid: string, id: string): Document {
  const document = getDocument(service, id);
  if (document.deleted)
    throw new Refusal(410, 'err.server.document.deleted', '文档已删除', 'This document was deleted.');
  if (!mayRead(document, uid)) throw forbidden();
  return document;
}
