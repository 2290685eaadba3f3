/*
 * Sets a new password with a code sent by email. Unlike the registration, each input passes its
 * text to the model as it changes, so that sending the code and submitting work from the model
 * alone. Where the first single sign-on provider has a page for changing passwords, a hint above
 * the fields links to it.
 */
import { Hash, Lock, Mail } from 'lucide-react';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { trimEmail } from '../formRules';
import type { LoginVM } from '../LoginVM';
import { LoginType } from '../loginTypes';
import { getSSOProviders } from '../oidc/providers';
import { StrengthSlot } from '../strength/StrengthSlot';
import { loginT } from '../texts/loginT';
import { CompactInput } from './CompactInput';
import { ModeLink } from './ModeLink';
import { PaneForm } from './PaneForm';
import { PaneHeading } from './PaneHeading';
import { SendCodeButton } from './SendCodeButton';

export default function ResetPane({ vm }: { vm: LoginVM }) {
  // Takes the form itself and not the event, whose currentTarget is gone by the time the request
  // has ended. After a refusal the fields keep their text, so the user can correct it and try
  // again.
  async function submit(form: HTMLFormElement) {
    // The pane stays mounted, and the new password must not stay in it.
    if (await vm.resetPassword()) form.reset();
  }

  // Each edit carries only the field that changed, and the email is trimmed on the way. The code
  // input needs its autoComplete value for more than the browser: SendCodeButton finds it by that
  // when it moves the focus.
  return (
    <PaneForm onSubmit={(form) => void submit(form)}>
      <PaneHeading title={loginT('reset.title')} subtitle={loginT('reset.sub')} />
      <AccountCenterHint />
      <div className="vz-login__stack vz-login__stack--fields">
        <CompactInput
          icon={Mail}
          text="form.registeredEmail"
          type="email"
          name="forget-email"
          autoComplete="email"
          onChange={(text) => vm.edit({ forgetEmail: trimEmail(text) })}
        />
        <div className="vz-login__row">
          <CompactInput
            className="vz-login__grow"
            icon={Hash}
            text="form.code"
            name="forget-code"
            autoComplete="one-time-code"
            onChange={(forgetCode) => vm.edit({ forgetCode })}
          />
          <SendCodeButton
            sending={vm.emailCodeSending}
            countdown={vm.emailCodeCountdown.seconds}
            onSend={() => vm.sendResetCode()}
          />
        </div>
        <CompactInput
          icon={Lock}
          text="form.newPassword"
          type="password"
          name="forget-new-pwd"
          autoComplete="off"
          onChange={(forgetNewPassword) => vm.edit({ forgetNewPassword })}
        />
        <StrengthSlot password={vm.form.forgetNewPassword} />
        <CompactInput
          icon={Lock}
          text="form.confirmNewPassword"
          type="password"
          name="forget-confirm-pwd"
          autoComplete="off"
          onChange={(forgetConfirmPassword) => vm.edit({ forgetConfirmPassword })}
        />
      </div>
      <VZButton type="submit" variant="primary" size="lg" keepFocus loading={vm.forgetLoading}>
        {loginT('reset.button')}
      </VZButton>
      <ModeLink vm={vm} to={LoginType.phone} text="common.backLogin" />
    </PaneForm>
  );
}

/** The password of a single sign-on account is not ours to change. */
function AccountCenterHint() {
  // Only the first provider counts, even if several are configured. With an empty list it is
  // undefined, which the next check covers.
  const [provider] = getSSOProviders();
  // No provider, or one without such a page, means no hint; the form below stays usable either
  // way.
  if (!provider?.resetPasswordUrl) return null;
  return (
    <Notice>
      {loginT('reset.oidcHintPrefix')}
      <a
        className="vz-login__account-center"
        href={provider.resetPasswordUrl}
        target="_blank"
        rel="noopener noreferrer"
      >
        {loginT('reset.accountCenter', { values: { provider: provider.name } })}
      </a>
      {loginT('reset.oidcHintSuffix')}
    </Notice>
  );
}
