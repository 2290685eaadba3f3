import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { classNames } from './classNames';
import { Spinner } from './Spinner';
import './VZButton.css';

export interface VZButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger';
  /** What it takes away is gone for good: the text and the icon of a quieter button are red. */
  danger?: boolean;
  size?: 'sm' | 'md' | 'lg';
  /** Shows a spinner in place of the icon and disables the button. */
  loading?: boolean;
  icon?: ReactNode;
  iconOnly?: boolean;
  /** As wide as its container. */
  block?: boolean;
  /** A press with the mouse leaves the focus where it is, in the field beside the button for instance. */
  keepFocus?: boolean;
}

export function VZButton({
  variant = 'secondary',
  danger = false,
  size = 'md',
  loading = false,
  icon,
  iconOnly = false,
  block = false,
  keepFocus = false,
  disabled,
  className,
  children,
  onMouseDown,
  ...attributes
}: VZButtonProps) {
  return (
    <button
      type="button"
      className={classNames(
        'vz-btn',
        `vz-btn--${variant}`,
        `vz-btn--${size}`,
        danger && 'vz-btn--danger-ink',
        iconOnly && 'vz-btn--icon-only',
        block && 'vz-btn--block',
        loading && 'vz-btn--loading',
        className,
      )}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      onMouseDown={(event) => {
        if (keepFocus) event.preventDefault();
        onMouseDown?.(event);
      }}
      {...attributes}
    >
      {loading && <WorkSpinner size={size === 'sm' ? 'sm' : 'md'} />}
      {!loading && icon && <span className="vz-btn__icon">{icon}</span>}
      {!iconOnly && children != null && <span className="vz-btn__label">{children}</span>}
    </button>
  );
}

/** A disabled button loses the focus. When its work is over it gets it back, so that Enter tries again. */
function WorkSpinner({ size }: { size: 'sm' | 'md' }) {
  const spinner = useRef<HTMLSpanElement>(null);
  const pressed = useRef<HTMLButtonElement>(undefined);

  useLayoutEffect(() => {
    const button = spinner.current?.closest('button');
    if (button && button === document.activeElement) pressed.current = button;
  }, []);
  useEffect(
    () => () => {
      // Last of all, since a form may have a better place for it, such as the field that was refused.
      queueMicrotask(() => {
        if (document.activeElement === document.body) pressed.current?.focus({ preventScroll: true });
      });
    },
    [],
  );

  return <Spinner ref={spinner} className="vz-btn__spinner" size={size} />;
}
