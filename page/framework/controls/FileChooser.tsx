import type { Ref } from 'react';

interface FileChooserProps {
  /** Its owner opens it: `chooser.current?.click()`. */
  ref: Ref<HTMLInputElement>;
  accept?: string;
  multiple?: boolean;
  'aria-label'?: string;
  /** Only `multiple` gives more than one. */
  onChoose(...files: [File, ...File[]]): void;
}

/** The system's choice of files, without a look of its own. */
export function FileChooser({ onChoose, ...attributes }: FileChooserProps) {
  return (
    <input
      {...attributes}
      type="file"
      hidden
      onChange={({ target }) => {
        const [first, ...others] = target.files ?? [];
        // Or choosing the same file again would be no change.
        target.value = '';
        if (first) onChoose(first, ...others);
      }}
    />
  );
}
