/** No summary reads sheets or boards. */
export const SUPPORTED_DOC_TYPES = ['doc', 'html'] as const;

/** A document that a summary can read. */
export interface DocSearchItem {
  docId: string;
  title: string;
  docType: (typeof SUPPORTED_DOC_TYPES)[number];
  /** In milliseconds; null when the service gave no time that makes sense. */
  updatedAt: number | null;
  spaceId?: string;
}

/** Of a document that was chosen earlier, more may not be known. */
export type ChosenDocument = Pick<DocSearchItem, 'docId' | 'title'>;
