import type { ReactNode } from 'react';

interface NameButtonProps {
  className: string;
  title?: string;
  onClick: () => void;
  children: ReactNode;
}

/** Somebody's name within a text, leading to them. Word processors leave a <button> out of what is pasted. */
export function NameButton({ onClick, ...attributes }: NameButtonProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: see above
    <span
      {...attributes}
      role="button"
      tabIndex={0}
      onClick={onClick}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== ' ') return;
        event.preventDefault();
        if (!event.repeat) onClick();
      }}
    />
  );
}
