import type { ReactNode, Ref } from 'react';

interface PaneFormProps {
  ref?: Ref<HTMLFormElement>;
  onSubmit(form: HTMLFormElement): void;
  children: ReactNode;
}

/** A real form, which password managers understand and Enter submits. The checks and their texts are our own. */
export function PaneForm({ ref, onSubmit, children }: PaneFormProps) {
  return (
    <form
      ref={ref}
      className="vz-login__stack"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit(event.currentTarget);
      }}
    >
      {children}
    </form>
  );
}

/** The text that an input shows. The model may not know it: a browser's autofill fires no edit. */
export function shownText(form: HTMLFormElement | null, name: string): string {
  const input = form?.elements.namedItem(name);
  return input instanceof HTMLInputElement ? input.value : '';
}
