import { useState } from 'react';
import { VZInput, type VZInputProps } from './VZInput';

interface NumberFieldProps extends Omit<VZInputProps, 'value' | 'defaultValue' | 'onChange' | 'type'> {
  /** Nothing while the field is empty. */
  value: number | undefined;
  min?: number;
  max?: number;
  /** Gets whole numbers only. What lies outside the limits is reported too, so that the form can say so. */
  onChange(value: number | undefined): void;
}

/** A field for a whole number. It keeps what was typed, "007" too, until another value comes from outside. */
export function NumberField({ value, onChange, ...attributes }: NumberFieldProps) {
  const [typed, setTyped] = useState('');
  const shown = parse(typed) === value ? typed : String(value ?? '');
  return (
    <VZInput
      inputMode="numeric"
      {...attributes}
      type="number"
      step={1}
      value={shown}
      // Whoever scrolls past it would change the number.
      onWheel={({ currentTarget }) => currentTarget.blur()}
      onChange={(text) => {
        setTyped(text);
        onChange(parse(text));
      }}
    />
  );
}

function parse(text: string): number | undefined {
  const value = Number.parseInt(text, 10);
  return Number.isFinite(value) ? value : undefined;
}
