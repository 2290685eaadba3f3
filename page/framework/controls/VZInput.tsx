/*
 * Draws a one-line text box with optional content before and after the control. The attributes of
 * the surrounding field are spread first, the handling of the typed text next and the caller's
 * remaining props last, so a later one wins where names meet.
 */
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react';
import { classNames } from './classNames';
import { useFieldAttributes } from './Field';
import { belongsToInputMethod } from './inputMethod';
import { useTypedText } from './useTypedText';
import './VZInput.css';

/**
 * The native `size` (a number) and `prefix` (a string) are left out because the box gives both
 * names another type.
 */
export interface VZInputProps extends Omit<ComponentProps<'input'>, 'size' | 'prefix' | 'value' | 'onChange'> {
  size?: 'sm' | 'md' | 'lg';
  value?: string;
  onChange?: (text: string, isComposing: boolean) => void;
  onEnterPress?: (event: KeyboardEvent<HTMLInputElement>) => void;
  error?: boolean;
  prefix?: ReactNode;
  suffix?: ReactNode;
}

/** A one-line input: controlled with `value`, else it owns its text. `className` and `style` go to the box. */
export function VZInput({
  size = 'md',
  value,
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
  const text = useTypedText<HTMLInputElement>(value, onChange);
  return (
    <div className={classNames('vz-input', `vz-input--${size}`, className)} style={style}>
      {prefix}
      <input
        className="vz-input__control"
        {...field}
        aria-invalid={error || field['aria-invalid']}
        {...text}
        onKeyDown={(event) => {
          onKeyDown?.(event);
          // `onKeyDown` has already run and cannot hold this back by preventing the default. An
          // Enter that the input method claims is no press.
          if (event.key === 'Enter' && !belongsToInputMethod(event.nativeEvent)) onEnterPress?.(event);
        }}
        {...attributes}
      />
      {suffix}
    </div>
  );
}
