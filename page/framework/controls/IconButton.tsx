import type { ReactNode } from 'react';
import { Tooltip } from './Tooltip';
import { VZButton, type VZButtonProps } from './VZButton';

interface IconButtonProps extends Omit<VZButtonProps, 'iconOnly' | 'children'> {
  icon: ReactNode;
  /** The button's name, which the tooltip shows too. */
  label: string;
  /** Off for icons that everybody knows, such as the cross. */
  tooltip?: boolean;
}

/** A quiet square button that shows only an icon and therefore cannot be without a name. */
export function IconButton({ label, tooltip = true, ...props }: IconButtonProps) {
  const button = <VZButton variant="ghost" iconOnly aria-label={label} {...props} />;
  return tooltip ? <Tooltip content={label}>{button}</Tooltip> : button;
}
