import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import { useFieldAttributes } from './Field';
import './VZInput.css';
import './Select.css';

export interface SelectOption<Value extends string> {
  value: Value;
  label: string;
  disabled?: boolean;
  /** Shown while it is chosen, but not among those to choose from. */
  hidden?: boolean;
}

interface SelectProps<Value extends string> extends Omit<ComponentProps<'select'>, 'size' | 'onChange' | 'children'> {
  size?: 'sm' | 'md';
  /** An entry with `options` of its own is a group with a heading. */
  options: readonly (SelectOption<Value> | { label: string; options: readonly SelectOption<Value>[] })[];
  value: Value;
  onChange(value: Value): void;
}

/** The browser's own list in the box of a field. It needs a `Field` around it or an `aria-label`. */
export function Select<Value extends string>({
  size = 'md',
  options,
  onChange,
  className,
  ...attributes
}: SelectProps<Value>) {
  return (
    <div className={classNames('vz-input', `vz-input--${size}`, 'vz-select', className)}>
      <select
        className="vz-input__control"
        {...useFieldAttributes()}
        onChange={(event) => onChange(event.target.value as Value)}
        {...attributes}
      >
        {options.map((entry) =>
          'options' in entry ? (
            <optgroup key={entry.label} label={entry.label}>
              {entry.options.map(drawOption)}
            </optgroup>
          ) : (
            drawOption(entry)
          ),
        )}
      </select>
      <ChevronDown aria-hidden />
    </div>
  );
}

function drawOption({ value, label, ...state }: SelectOption<string>) {
  return (
    <option key={value} value={value} {...state}>
      {label}
    </option>
  );
}
