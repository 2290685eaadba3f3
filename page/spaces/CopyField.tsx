import { Copy } from 'lucide-react';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput, type VZInputProps } from '@/framework/controls/VZInput';
import './forms.css';

interface CopyFieldProps extends Pick<VZInputProps, 'aria-label'> {
  value: string;
  copyLabel: string;
  autoFocus?: boolean;
  onCopy: () => void;
}

/** A code or link with its copy button. It stands in a field, so that it can be copied by hand too. */
export function CopyField({ copyLabel, autoFocus, onCopy, ...input }: CopyFieldProps) {
  return (
    <div className="vz-space-form__copy">
      <VZInput readOnly onFocus={(event) => event.target.select()} {...input} />
      <VZButton icon={<Copy />} autoFocus={autoFocus} onClick={onCopy}>
        {copyLabel}
      </VZButton>
    </div>
  );
}
