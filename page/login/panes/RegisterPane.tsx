/*
 * Registers an account by email. The inputs own their text, and readInputs copies all of it into
 * the model before a code is sent, before the form is submitted and whenever the password changes.
 * The model then does the requests and supplies the busy states and the countdown.
 */
import { Hash, Lock, Mail, User } from 'lucide-react';
import { useRef } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { withAppName } from '../appName';
import { trimEmail } from '../formRules';
import type { LoginVM } from '../LoginVM';
import { LoginType } from '../loginTypes';
import { StrengthSlot } from '../strength/StrengthSlot';
import { loginT } from '../texts/loginT';
import { CompactInput } from './CompactInput';
import { ModeLink } from './ModeLink';
import { PaneForm, shownText } from './PaneForm';
import { PaneHeading } from './PaneHeading';
import { SendCodeButton } from './SendCodeButton';

export default function RegisterPane({ vm }: { vm: LoginVM }) {
  // Needed because sending a code and typing a password happen outside a submit, where PaneForm
  // hands over no form.
  const form = useRef<HTMLFormElement>(null);

  // Reads every field each time, so that autofilled text is included. The names must match those
  // of the inputs below: shownText answers an unknown name with an empty text, not an error.
  function readInputs() {
    vm.edit({
      registerEmail: trimEmail(shownText(form.current, 'reg-email')),
      registerEmailCode: shownText(form.current, 'reg-code'),
      registerEmailName: shownText(form.current, 'reg-name'),
      registerEmailPassword: shownText(form.current, 'reg-password'),
      registerEmailConfirmPassword: shownText(form.current, 'reg-confirm-password'),
    });
  }

  function sendCode() {
    readInputs();
    // SendCodeButton waits for this answer and moves the focus to the code input only when it is
    // true.
    return vm.sendRegisterCode();
  }

  function submit() {
    readInputs();
    void vm.register();
  }

  // The first password input reports while the user types because StrengthSlot gets its password
  // from the model. The others can wait until readInputs runs.
  return (
    <PaneForm ref={form} onSubmit={submit}>
      <PaneHeading title={loginT('register.title')} subtitle={withAppName('register.sub')} />
      <div className="vz-login__stack vz-login__stack--fields">
        <CompactInput icon={Mail} text="form.email" type="email" name="reg-email" autoComplete="email" />
        <div className="vz-login__row">
          <CompactInput
            className="vz-login__grow"
            icon={Hash}
            text="form.emailCode"
            name="reg-code"
            autoComplete="one-time-code"
          />
          <SendCodeButton
            sending={vm.registerCodeSending}
            countdown={vm.registerCodeCountdown.seconds}
            onSend={sendCode}
          />
        </div>
        <CompactInput icon={User} text="form.nickname" name="reg-name" autoComplete="name" />
        <CompactInput
          icon={Lock}
          text="form.password"
          type="password"
          name="reg-password"
          autoComplete="off"
          onChange={readInputs}
        />
        <StrengthSlot password={vm.form.registerEmailPassword} />
        <CompactInput
          icon={Lock}
          text="form.confirmPassword"
          type="password"
          name="reg-confirm-password"
          autoComplete="off"
        />
      </div>
      <VZButton type="submit" variant="primary" size="lg" keepFocus loading={vm.registerLoading || vm.entering}>
        {loginT('register.button')}
      </VZButton>
      <ModeLink vm={vm} to={LoginType.phone} text="register.hasAccount" />
    </PaneForm>
  );
}
