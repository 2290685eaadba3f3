/*
 * Shows a question under the alertdialog role, with one button for each action in the order given.
 * The first button takes the focus, so the harmless answer belongs there, as in LeaveBar.
 */
import { TriangleAlert } from 'lucide-react';
import { VZButton, type VZButtonProps } from '@/framework/controls/VZButton';
import './form.css';

interface InlineConfirmBarProps {
  message: string;
  /**
   * Labels also serve as React keys, so two actions of one bar must not share one.
   */
  actions: readonly (Pick<VZButtonProps, 'variant' | 'disabled' | 'loading'> & { label: string; onClick(): void })[];
}

/** Takes the place of a dialog's buttons while it asks something. */
export function InlineConfirmBar({ message, actions }: InlineConfirmBarProps) {
  return (
    <div role="alertdialog" aria-label={message} className="vz-inline-confirm">
      <p className="vz-inline-confirm__text">
        <TriangleAlert size={16} aria-hidden />
        {message}
      </p>
      <div className="vz-inline-confirm__actions">
        {actions.map(({ label, ...button }, place) => (
          <VZButton key={label} autoFocus={place === 0} {...button}>
            {label}
          </VZButton>
        ))}
      </div>
    </div>
  );
}
