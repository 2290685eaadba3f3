import { createContext, type ReactNode, use, useId } from 'react';
import { classNames } from './classNames';
import './Field.css';

interface FieldAttributes {
  id?: string;
  'aria-describedby'?: string;
  'aria-invalid'?: boolean;
}

const FieldContext = createContext<FieldAttributes>({});

/** What ties an input to the label and the hint of the `Field` around it. */
export function useFieldAttributes(): FieldAttributes {
  return use(FieldContext);
}

interface FieldProps {
  label: ReactNode;
  /** Stands at the end of the label's line, a link for instance. */
  aside?: ReactNode;
  hint?: ReactNode;
  /** Takes the hint's place and marks the input as invalid. */
  error?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A label above and a hint or an error below one `VZInput`, `VZTextArea` or `InputEdit`. */
export function Field({ label, aside, hint, error, className, children }: FieldProps) {
  const id = useId();
  const note = error || hint;
  const noteId = note ? `${id}-note` : undefined;
  return (
    <div className={classNames('vz-field', className)}>
      <div className="vz-field__label">
        <label htmlFor={id}>{label}</label>
        {aside}
      </div>
      <FieldContext value={{ id, 'aria-describedby': noteId, 'aria-invalid': error ? true : undefined }}>
        {children}
      </FieldContext>
      {note && (
        <div
          id={noteId}
          className={classNames('vz-field__hint', !!error && 'vz-field__hint--error')}
          role={error ? 'alert' : undefined}
        >
          {note}
        </div>
      )}
    </div>
  );
}
