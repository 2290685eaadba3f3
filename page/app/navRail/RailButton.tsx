import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Tooltip } from '@/framework/controls/Tooltip';

interface RailButtonProps extends ComponentProps<'button'> {
  icon: ReactNode;
  /** The name and the tooltip. */
  label: string;
  /** What the expanded rail shows beside the icon, when that is not the label. */
  children?: ReactNode;
}

/** A button of the rail that is no menu. The collapsed rail shows only its icon. */
export function RailButton({ icon, label, className, children = label, ...attributes }: RailButtonProps) {
  return (
    <Tooltip content={label} placement="right">
      <button type="button" className={classNames('vz-navrail__item', className)} aria-label={label} {...attributes}>
        {icon}
        <span className="vz-navrail__label vz-navrail__label--expanded">{children}</span>
      </button>
    </Tooltip>
  );
}
