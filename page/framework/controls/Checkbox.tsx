import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from './classNames';
import './choices.css';

interface CheckboxProps {
  checked?: boolean;
  disabled?: boolean;
  onChange?: (checked: boolean) => void;
  /** Runs instead when there is no `onChange`. */
  onCheck?: () => void;
  ariaLabel?: string;
  className?: string;
  /** The whole row ticks it. */
  fillsRow?: boolean;
  /** -1 in a list whose boxes are reached with the arrow keys. */
  tabIndex?: number;
  children?: ReactNode;
}

export function Checkbox({
  checked = false,
  disabled = false,
  onChange,
  onCheck,
  ariaLabel,
  className,
  fillsRow,
  tabIndex = 0,
  children,
}: CheckboxProps) {
  function toggle() {
    if (disabled) return;
    if (onChange) onChange(!checked);
    else onCheck?.();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a native box in a label would send two clicks to the row around it
    <span
      role="checkbox"
      aria-checked={checked}
      aria-disabled={disabled}
      aria-label={ariaLabel}
      tabIndex={disabled ? -1 : tabIndex}
      className={classNames(
        'vz-checkbox',
        checked && 'vz-checkbox--checked',
        disabled && 'vz-checkbox--disabled',
        fillsRow && 'vz-checkbox--row',
        className,
      )}
      onClick={toggle}
      onKeyDown={(event) => {
        if (event.target !== event.currentTarget || (event.key !== ' ' && event.key !== 'Enter')) return;
        event.preventDefault();
        toggle();
      }}
    >
      <span className="vz-checkbox__box">{checked && <Check size={12} />}</span>
      {children != null && <span>{children}</span>}
    </span>
  );
}
