/*
 * Lays out a version input above a changelog text area. Values and changes pass straight between
 * the caller's two groups of props and the framework's controls: nothing is stored or checked
 * here, and an error is a text that the caller supplies. `RequiredLabel` marks the version in
 * every case, the changelog only when it is required.
 */
import type { ReactNode } from 'react';
import { Field } from '@/framework/controls/Field';
import { VZInput } from '@/framework/controls/VZInput';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import './VersionFields.css';

interface VersionFieldsProps {
  version: {
    label: string;
    placeholder?: string;
    value: string;
    error?: string;
    /** Shown only while there is no error. */
    hint?: string;
    maxLength?: number;
    onChange(text: string): void;
  };
  changelog: {
    label: string;
    placeholder?: string;
    value: string;
    required?: boolean;
    /**
     * Locks the changelog alone, while `disabled` below reaches both fields.
     */
    readOnly?: boolean;
    maxLength?: number;
    onChange(text: string): void;
  };
  disabled?: boolean;
}

/** What a new version is called and what is new in it. */
export function VersionFields({ version, changelog, disabled }: VersionFieldsProps) {
  return (
    <div className="vz-version-fields">
      <Field label={<RequiredLabel>{version.label}</RequiredLabel>} error={version.error} hint={version.hint}>
        <VZInput
          required
          disabled={disabled}
          maxLength={version.maxLength}
          value={version.value}
          placeholder={version.placeholder}
          onChange={version.onChange}
        />
      </Field>
      <Field label={changelog.required ? <RequiredLabel>{changelog.label}</RequiredLabel> : changelog.label}>
        <VZTextArea
          required={changelog.required}
          readOnly={changelog.readOnly}
          maxLength={changelog.maxLength}
          disabled={disabled}
          value={changelog.value}
          placeholder={changelog.placeholder}
          onChange={changelog.onChange}
        />
      </Field>
    </div>
  );
}

/** A field's label with the mark of those that must be filled. */
export function RequiredLabel({ children }: { children: ReactNode }) {
  // The asterisk is hidden from screen readers, so it can't stand alone: the fields above also
  // pass `required` to their controls.
  return (
    <>
      {children}
      <span className="vz-required-mark" aria-hidden>
        *
      </span>
    </>
  );
}
