/*
 * Shows the way to sign in that fits the service's configuration, and waits with a spinner until
 * that request has succeeded or failed. The password form leaves its text in the inputs while the
 * user types and copies it into the model on submit. Single sign-on has no inputs and only starts
 * the model's flow. Both take their busy state from the model.
 */
import { QrCode, ShieldCheck } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Field } from '@/framework/controls/Field';
import { Notice } from '@/framework/controls/Notice';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { DownloadEntries } from '../downloads/DownloadEntries';
import { trimEmail } from '../formRules';
import type { LoginVM } from '../LoginVM';
import { LoginType } from '../loginTypes';
import { getSSOProviders } from '../oidc/providers';
import { loginT } from '../texts/loginT';
import { ModeLink } from './ModeLink';
import { PaneForm, shownText } from './PaneForm';
import { PaneHeading } from './PaneHeading';
import { PasswordInput } from './PasswordInput';

/** The first pane. The service's configuration decides between a password and single sign-on. */
export function AccountPane({ vm }: { vm: LoginVM }) {
  const { requestSuccess, requestFailed } = ZERuv.remoteConfig;
  // Choosing earlier could show a password form that turns into single sign-on under the user's
  // hands. A failed request ends the wait too: the pane then appears with a warning above it.
  if (!requestSuccess && !requestFailed) return <ConfigLoading />;

  // One provider is enough to replace the password form entirely; the two are never offered
  // together.
  const usesSso = getSSOProviders().length > 0;
  return (
    <div className="vz-login__stack">
      <PaneHeading title={loginT('login.welcome')} subtitle={usesSso ? undefined : loginT('login.defaultSub')} />
      {requestFailed && (
        <div role="alert">
          <Notice tone="warning">{loginT('login.ssoConfigFallback')}</Notice>
        </div>
      )}
      {usesSso ? <SsoLoginPanel vm={vm} /> : <PasswordForm vm={vm} />}
      <div className="vz-login__stack vz-login__stack--tight">
        <div className="vz-login__divider" />
        <DownloadEntries />
      </div>
    </div>
  );
}

function ConfigLoading() {
  return (
    <div aria-busy>
      <div className="vz-login__waiting" role="status">
        <Spinner size="lg" />
        <strong>{loginT('login.ssoConfigLoadingTitle')}</strong>
        <p className="vz-login__hint">{loginT('login.ssoConfigLoadingSub')}</p>
      </div>
    </div>
  );
}

function PasswordForm({ vm }: { vm: LoginVM }) {
  function submit(form: HTMLFormElement) {
    // The edit has to come before logIn, which gets no arguments and depends on what the model
    // holds. Only the account is trimmed: spaces in a password may belong to it.
    vm.edit({ username: trimEmail(shownText(form, 'username')), password: shownText(form, 'password') });
    void vm.logIn();
  }

  function showQrCode() {
    // The model holds the current mode, so setting it is all that this button does, as in
    // ModeLink.
    vm.loginType = LoginType.qrcode;
  }

  // The inputs' names are what submit looks them up by, so both must change together. A new value
  // of vm.resets gives the password input a new key: React builds it afresh, which empties it and
  // hides its text again.
  return (
    <PaneForm onSubmit={submit}>
      <Field label={loginT('form.account')}>
        <VZInput
          size="lg"
          name="username"
          autoComplete="username"
          autoCapitalize="none"
          spellCheck={false}
          autoFocus
          placeholder={loginT('form.email')}
        />
      </Field>
      <div className="vz-login__password">
        <Field label={loginT('form.password')}>
          <PasswordInput
            key={vm.resets}
            name="password"
            autoComplete="current-password"
            placeholder={loginT('form.password')}
          />
        </Field>
        <ModeLink vm={vm} to={LoginType.forgetPassword} text="login.forgotPassword" className="vz-login__forgot" />
      </div>
      <div className="vz-login__stack vz-login__stack--tight">
        <VZButton type="submit" variant="primary" size="lg" keepFocus loading={vm.loginLoading || vm.entering}>
          {loginT('login.button')}
        </VZButton>
        <VZButton size="lg" icon={<QrCode />} onClick={showQrCode}>
          {loginT('login.scanLogin')}
        </VZButton>
      </div>
      <ModeLink vm={vm} to={LoginType.register} text="login.noAccountRegister" />
    </PaneForm>
  );
}

function SsoLoginPanel({ vm }: { vm: LoginVM }) {
  // The button shows as loading while the flow starts and while the user is being let in, and is
  // disabled while a sign-on is being resumed, so that no second one begins beside it.
  return (
    <div className="vz-login__stack vz-login__stack--fields">
      <VZButton
        variant="primary"
        size="lg"
        icon={<ShieldCheck />}
        loading={vm.oidc.oidcLoading || vm.entering}
        disabled={vm.oidc.oidcResuming}
        onClick={() => void vm.startSso()}
      >
        {loginT('login.ssoButton')}
      </VZButton>
      <p className="vz-login__hint vz-login__centered">{loginT('login.ssoFlowHint')}</p>
    </div>
  );
}
