/*
 * Draws a link that switches the login to another mode by setting it on the model.
 */
import { classNames } from '@/framework/controls/classNames';
import type { LoginVM } from '../LoginVM';
import type { LoginType } from '../loginTypes';
import { type LoginTextKey, loginT } from '../texts/loginT';

interface ModeLinkProps {
  vm: LoginVM;
  to: LoginType;
  text: LoginTextKey;
  className?: string;
}

export function ModeLink({ vm, to, text, className = 'vz-login__link' }: ModeLinkProps) {
  const follow = () => {
    vm.loginType = to;
  };
  // Typed as a plain button, since it would otherwise submit the form around it.
  return (
    <button type="button" className={classNames('vz-link', className)} onClick={follow}>
      {loginT(text)}
    </button>
  );
}
