/*
 * Draws a multi-line text box and hands its row limits to the stylesheet as custom properties.
 * Field attributes are spread first, the typed text next and the caller's other props last, so a
 * later one wins.
 */
import type { ComponentProps, CSSProperties, ReactNode } from 'react';
import { classNames } from './classNames';
import { useFieldAttributes } from './Field';
import { useTypedText } from './useTypedText';
import './VZInput.css';

/**
 * `rows` is left out because `minRows` sets it.
 */
export interface VZTextAreaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange' | 'rows'> {
  value?: string;
  onChange?: (text: string) => void;
  minRows?: number;
  maxRows?: number;
  error?: boolean;
  suffix?: ReactNode;
}

/** A multi-line input that grows with its text from `minRows` to `maxRows` and scrolls beyond. */
export function VZTextArea({
  value,
  onChange,
  minRows = 2,
  maxRows = 6,
  error,
  suffix,
  className,
  style,
  ...attributes
}: VZTextAreaProps) {
  const field = useFieldAttributes();
  const text = useTypedText<HTMLTextAreaElement>(value, onChange);
  // `CSSProperties` knows no custom properties, hence the cast. `style` is spread after them, so a
  // caller can override either one there.
  const rows = { '--min-rows': minRows, '--max-rows': maxRows } as CSSProperties;
  return (
    <div className={classNames('vz-input', 'vz-input--multiline', className)} style={{ ...rows, ...style }}>
      <textarea
        className="vz-input__control"
        rows={minRows}
        {...field}
        aria-invalid={error || field['aria-invalid']}
        {...text}
        {...attributes}
      />
      {suffix}
    </div>
  );
}
