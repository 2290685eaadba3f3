// biome-ignore-all lint/suspicious/noArrayIndexKey: the texts of a miniature have only their place to be known by
import type { DocumentPreview } from './previewParsers';

const SHOWN_NODES = 4;

/** A miniature of the document. It is for the eye; the document itself is a click away. */
export function PreviewContent({ preview }: { preview: DocumentPreview }) {
  const lines = (texts: string[]) => texts.map((text, index) => <span key={index}>{text}</span>);
  return (
    <span className={`vz-document-preview__${preview.type}`} aria-hidden>
      {preview.type === 'board' && lines(preview.nodes.slice(0, SHOWN_NODES))}
      {preview.type === 'sheet' &&
        [preview.headers, ...preview.rows].map((cells, index) => <span key={index}>{lines(cells)}</span>)}
      {preview.type === 'doc' && (
        <>
          {preview.heading && <strong>{preview.heading}</strong>}
          {lines(preview.paragraphs)}
        </>
      )}
    </span>
  );
}
