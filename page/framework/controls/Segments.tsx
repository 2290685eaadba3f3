/*
 * Draws a row of radio buttons as one controlled choice: the caller holds `value`, and a pick only
 * reports the new one through `onChange`.
 */
import { type ReactNode, useId } from 'react';
import { classNames } from './classNames';
import './Segments.css';

interface SegmentsProps<Value extends string> {
  ariaLabel: string;
  options: readonly { value: Value; label: ReactNode; title?: string; disabled?: boolean }[];
  value: Value;
  onChange: (value: Value) => void;
  className?: string;
}

/** One choice out of a few, all in view. They are radio buttons, so the arrow keys move between them. */
export function Segments<Value extends string>({
  ariaLabel,
  options,
  value,
  onChange,
  className,
}: SegmentsProps<Value>) {
  // The shared name makes the radios one group for the browser. As it differs for each instance,
  // two of these on a page don't uncheck each other.
  const name = useId();
  return (
    <div role="radiogroup" aria-label={ariaLabel} className={classNames('vz-segments', className)}>
      {options.map((option) => (
        <label key={option.value} className="vz-segments__item" title={option.title}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={option.disabled}
            onChange={() => onChange(option.value)}
          />
          {option.label}
        </label>
      ))}
    </div>
  );
}
