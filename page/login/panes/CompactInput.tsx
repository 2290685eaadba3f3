import type { LucideIcon } from 'lucide-react';
import { VZInput, type VZInputProps } from '@/framework/controls/VZInput';
import { type LoginTextKey, loginT } from '../texts/loginT';
import { PasswordInput } from './PasswordInput';

interface CompactInputProps extends VZInputProps {
  icon: LucideIcon;
  text: LoginTextKey;
}

/** An input that carries its name inside, so that the long forms fit the smallest window. */
export function CompactInput({ icon: Icon, text, type, ...props }: CompactInputProps) {
  const shared = { prefix: <Icon />, placeholder: loginT(text), 'aria-label': loginT(text), ...props };
  return type === 'password' ? <PasswordInput {...shared} /> : <VZInput size="lg" type={type} {...shared} />;
}
