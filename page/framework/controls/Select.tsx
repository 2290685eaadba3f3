import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import { useFieldAttributes } from './Field';
import './VZInput.css';
import './Select.css';

interface SelectProps<Value extends string> extends Omit<ComponentProps<'select'>, 'size' | 'onChange' | 'children'> {
  size?: 'sm' | 'md';
  options: readonly { value: Value; label: string; disabled?: boolean }[];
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
        {options.map(({ value, label, disabled }) => (
          <option key={value} value={value} disabled={disabled}>
            {label}
          </option>
        ))}
      </select>
      <ChevronDown aria-hidden />
    </div>
  );
}
