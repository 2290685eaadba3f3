/*
 * Draws a password input with an eye button that shows or hides the text.
 */
import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput, type VZInputProps } from '@/framework/controls/VZInput';
import { loginT } from '../texts/loginT';

export function PasswordInput(props: VZInputProps) {
  const [revealed, setRevealed] = useState(false);
  const toggle = (
    <VZButton
      variant="ghost"
      size="sm"
      iconOnly
      keepFocus
      icon={revealed ? <EyeOff /> : <Eye />}
      aria-label={loginT(revealed ? 'form.hidePassword' : 'form.showPassword')}
      onClick={() => setRevealed(!revealed)}
    />
  );
  // The caller's props come last and win. A type among them would disable the eye, so CompactInput
  // takes it out first.
  return <VZInput size="lg" type={revealed ? 'text' : 'password'} spellCheck={false} suffix={toggle} {...props} />;
}
