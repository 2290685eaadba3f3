import type { ComponentProps, KeyboardEvent, ReactNode } from 'react';
import { classNames } from './classNames';
import { useFieldAttributes } from './Field';
import { belongsToInputMethod } from './inputMethod';
import './VZInput.css';

export interface VZInputProps extends Omit<ComponentProps<'input'>, 'size' | 'prefix' | 'onChange'> {
  size?: 'sm' | 'md' | 'lg';
  onChange?: (text: string) => void;
  onEnterPress?: (event: KeyboardEvent<HTMLInputElement>) => void;
  error?: boolean;
  prefix?: ReactNode;
  suffix?: ReactNode;
}

/** A one-line input: controlled with `value`, else it owns its text. `className` and `style` go to the box. */
export function VZInput({
  size = 'md',
  onChange,
  onEnterPress,
  onKeyDown,
  error,
  prefix,
  suffix,
  className,
  style,
  ...attributes
}: VZInputProps) {
  const field = useFieldAttributes();
  return (
    <div className={classNames('vz-input', `vz-input--${size}`, className)} style={style}>
      {prefix}
      <input
        className="vz-input__control"
        {...field}
        aria-invalid={error || field['aria-invalid']}
        onChange={(event) => onChange?.(event.target.value)}
        onKeyDown={(event) => {
          onKeyDown?.(event);
          if (event.key === 'Enter' && !belongsToInputMethod(event.nativeEvent)) onEnterPress?.(event);
        }}
        {...attributes}
      />
      {suffix}
    </div>
  );
}
