/*
 * Shows the current file's name as a button that leads to the other files in two ways. Resting the
 * pointer on it opens a passing list after a delay, while a click asks the parent to dock or
 * undock the panel. The hover state lives here and the docked state with the parent, and the
 * passing list is drawn only while the panel is closed.
 */
import { ChevronDown } from 'lucide-react';
import { type Ref, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { FileName } from '@/messages/files/FileCard';
import { FileTypeIcon } from '@/messages/files/FileTypeIcon';
import type { PreviewFile } from '@/messages/files/previewFile';
import { FileList, type FileListProps } from './FileList';

const OPEN_AFTER_MS = 200;
const CLOSE_AFTER_MS = 150;

interface FileSwitcherProps extends Omit<FileListProps, 'currentUrl'> {
  ref: Ref<HTMLButtonElement>;
  file: PreviewFile;
  isPanelOpen: boolean;
  onPanelToggle(): void;
}

/** The file's name. The other files show under a pointer that rests on it, and dock at a click. */
export function FileSwitcher({ ref, file, files, isPanelOpen, onPanelToggle, onSelect }: FileSwitcherProps) {
  const { items, status } = useSyncExternalStore(files.subscribe, files.getSnapshot);
  const [hovered, setHovered] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A timer still running at unmount would otherwise set state on a component that is gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  // The list of a failed request holds the way to try again.
  const hasList = items.length > 0 || status === 'failed';

  // All calls share one timer, so the latest wins: a pointer that leaves after 100 ms cancels the
  // opening due at 200, and one that returns within 150 ms cancels the closing. Without a delay
  // the change is immediate.
  function hover(next: boolean, afterMs?: number) {
    clearTimeout(timer.current);
    if (afterMs) timer.current = setTimeout(() => setHovered(next), afterMs);
    else setHovered(next);
  }

  return (
    <div
      className="vz-file-switcher"
      onPointerEnter={() => hover(!isPanelOpen, OPEN_AFTER_MS)}
      onPointerLeave={() => hover(false, CLOSE_AFTER_MS)}
    >
      <h2 className="vz-preview__title">
        <button
          ref={ref}
          type="button"
          className="vz-file-switcher__button"
          aria-label={file.name}
          aria-expanded={hasList ? isPanelOpen : undefined}
          aria-disabled={!hasList || undefined}
          onClick={() => {
            hover(false);
            // `aria-disabled` leaves the button clickable, so the check has to be made here as
            // well.
            if (hasList) onPanelToggle();
          }}
        >
          <FileTypeIcon extension={file.extension} name={file.name} />
          <FileName name={file.name} />
          {hasList && <ChevronDown className="vz-file-switcher__caret" size={16} />}
        </button>
      </h2>
      {hovered && hasList && !isPanelOpen && (
        <div className="vz-file-switcher__list">
          <FileList
            files={files}
            currentUrl={file.url}
            onSelect={(chosen) => {
              // Closes at once, although the pointer still rests on the list.
              hover(false);
              onSelect(chosen);
            }}
          />
        </div>
      )}
    </div>
  );
}
