import { type ReactNode, useId } from 'react';
import { classNames } from './classNames';
import './choices.css';
import './RadioGroup.css';

interface RadioGroupProps<Value extends string> {
  ariaLabel: string;
  options: readonly { value: Value; label: ReactNode; note?: ReactNode; disabled?: boolean }[];
  /** Nothing is chosen while no option has this value. */
  value: Value | undefined;
  onChange(value: Value): void;
  /** As cards side by side, for a choice that shapes the rest of a form. */
  cards?: boolean;
  disabled?: boolean;
  className?: string;
}

/** One choice out of a few that need a line of their own each. For short words side by side take `Segments`. */
export function RadioGroup<Value extends string>({
  ariaLabel,
  options,
  value,
  onChange,
  cards,
  disabled,
  className,
}: RadioGroupProps<Value>) {
  const name = useId();
  return (
    <div
      role="radiogroup"
      aria-label={ariaLabel}
      className={classNames('vz-radios', cards && 'vz-radios--cards', className)}
    >
      {options.map((option) => (
        <label key={option.value} className="vz-radios__item">
          <input
            type="radio"
            className="vz-radio"
            name={name}
            checked={option.value === value}
            disabled={disabled || option.disabled}
            aria-describedby={option.note ? `${name}-${option.value}` : undefined}
            onChange={() => onChange(option.value)}
          />
          <span className="vz-radios__text">
            {option.label}
            {option.note && (
              <span id={`${name}-${option.value}`} aria-hidden className="vz-radios__note">
                {option.note}
              </span>
            )}
          </span>
        </label>
      ))}
    </div>
  );
}
