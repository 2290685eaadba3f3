import { type DragEvent, useRef, useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { t } from '@/framework/text/i18n';

/** Lets an element take dropped files. `add` answers why it refused them, if it did. Other drags pass untouched. */
export function useFileDrop(add: (files: File[]) => Promise<string | undefined>) {
  const [isOver, setOver] = useState(false);
  /** Entering a child comes before leaving its parent, so only the count tells when the drag has left. */
  const depth = useRef(0);

  function setDepth(next: number): void {
    depth.current = Math.max(0, next);
    setOver(depth.current > 0);
  }

  function claim(event: DragEvent): boolean {
    const hasFiles = event.dataTransfer.types.includes('Files');
    if (hasFiles) event.preventDefault();
    return hasFiles;
  }

  async function drop(event: DragEvent): Promise<void> {
    setDepth(0);
    const files = [...event.dataTransfer.files];
    if (!claim(event) || files.length === 0) return;
    const complain = beginDeed('base.conversation.upload.failed');
    const refusal = holdsFolder(event.dataTransfer)
      ? t('base.conversation.upload.folderUnsupported')
      : await add(files);
    if (refusal) complain(refusal);
  }

  const handlers = {
    onDragEnter: (event: DragEvent) => claim(event) && setDepth(depth.current + 1),
    onDragOver: claim,
    onDragLeave: (event: DragEvent) => claim(event) && setDepth(depth.current - 1),
    onDrop: drop,
  };
  return { isOver, handlers };
}

function holdsFolder({ items, files }: DataTransfer): boolean {
  if (items.length > 0) return [...items].some((item) => item.webkitGetAsEntry?.()?.isDirectory);
  return [...files].some(({ type, size }) => type === '' && size === 0);
}
