import { type ReactNode, useId } from 'react';
import { classNames } from './classNames';
import './Segments.css';

interface SegmentsProps<Value extends string> {
  ariaLabel: string;
  options: readonly { value: Value; label: ReactNode }[];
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
  const name = useId();
  return (
    <div role="radiogroup" aria-label={ariaLabel} className={classNames('vz-segments', className)}>
      {options.map((option) => (
        <label key={option.value} className="vz-segments__item">
          <input type="radio" name={name} checked={option.value === value} onChange={() => onChange(option.value)} />
          {option.label}
        </label>
      ))}
    </div>
  );
}
