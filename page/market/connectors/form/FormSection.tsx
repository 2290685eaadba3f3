/*
 * Frames a group of fields as a section that is named by its own heading, through an id from
 * `useId`, so that several sections on a page don't clash.
 */
import { type ReactNode, useId } from 'react';
import './FormSection.css';

interface FormSectionProps {
  title: string;
  description?: string;
  /** At the end of the title's line. */
  action?: ReactNode;
  children: ReactNode;
}

export function FormSection({ title, description, action, children }: FormSectionProps) {
  const id = useId();
  return (
    <section aria-labelledby={id} className="vz-form-section">
      <header>
        <h3 id={id}>{title}</h3>
        {action}
        {description && <p>{description}</p>}
      </header>
      {children}
    </section>
  );
}
