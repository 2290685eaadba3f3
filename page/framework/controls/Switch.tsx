import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import { Spinner } from './Spinner';
import './choices.css';

interface SwitchProps extends Omit<ComponentProps<'button'>, 'onChange' | 'onClick'> {
  checked?: boolean;
  onChange?: (checked: boolean) => void;
  /** A change is on its way: the switch shows a spinner and ignores presses, but keeps the focus. */
  loading?: boolean;
}

/** An on/off setting that takes effect at once. Its name is its children or an `aria-label`. */
export function Switch({
  checked = false,
  onChange,
  loading = false,
  className,
  children,
  ...attributes
}: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-busy={loading || undefined}
      className={classNames('vz-switch', className)}
      onClick={loading ? undefined : () => onChange?.(!checked)}
      {...attributes}
    >
      <span className="vz-switch__track" />
      {loading && <Spinner size="sm" className="vz-switch__spinner" />}
      {children}
    </button>
  );
}
