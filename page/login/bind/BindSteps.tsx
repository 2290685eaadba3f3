/*
 * Draws the choice of a method and the two forms that prove an account. They keep nothing of the
 * flow themselves: they read `busy` and `error` from the VM and hand it the submitted text, and
 * its methods decide whether a request goes out and which step follows. Inputs are disabled while
 * a request runs, and the password or code input gets the focus back when it ends.
 */
import { useEffect, useRef } from 'react';
import { Field } from '@/framework/controls/Field';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { trimEmail } from '../formRules';
import { PaneForm, shownText } from '../panes/PaneForm';
import { PasswordInput } from '../panes/PasswordInput';
import { loginT } from '../texts/loginT';
import { type BindVM, OTP_LENGTH } from './BindVM';
import { type BindInfo, deriveCreateState, secondaryHintFor } from './bindInfo';

export function ChooseMethod({ vm, info }: { vm: BindVM; info: BindInfo }) {
  // The offer sets the layout. When it is available, creating is the primary button and the
  // methods turn secondary; when blocked, the reason takes the button's place and the methods are
  // primary; when hidden, the methods stand alone, without the divider.
  const offer = deriveCreateState(info);
  const canCreate = offer.kind === 'available';
  const canVerify = info.methods.length > 0;
  return (
    <div className="vz-login__stack vz-login__stack--tight">
      {canCreate && (
        <VZButton variant="primary" size="lg" onClick={() => void vm.createAccount()}>
          {loginT('bind.createAccount')}
        </VZButton>
      )}
      {offer.kind === 'blocked' && <Notice tone="warning">{loginT(offer.reason)}</Notice>}
      {offer.kind !== 'hidden' && canVerify && (
        <div className="vz-login__divider vz-login__hint">{loginT('common.or')}</div>
      )}
      {canCreate && canVerify && <p className="vz-login__hint vz-login__centered">{secondaryHintFor(info.methods)}</p>}
      {[...new Set(info.methods)].map((method) => (
        <VZButton
          key={method}
          variant={canCreate ? 'secondary' : 'primary'}
          size="lg"
          onClick={() => void vm.chooseMethod(method)}
        >
          {loginT(method === 'password' ? 'bind.methodPassword' : 'bind.methodSms')}
        </VZButton>
      ))}
    </div>
  );
}

export function PasswordStep({ vm }: { vm: BindVM }) {
  const busy = Boolean(vm.busy);
  // After a failed try the focus goes to the password. The account input has it only at first,
  // through its autoFocus.
  const password = useFocusAfterRequest(busy);
  return (
    <PaneForm
      onSubmit={(form) => void vm.submitPassword(trimEmail(shownText(form, 'username')), shownText(form, 'password'))}
    >
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
      <Field label={loginT('bind.passwordAccount')}>
        <VZInput size="lg" name="username" autoComplete="username" spellCheck={false} autoFocus disabled={busy} />
      </Field>
      <Field label={loginT('bind.passwordLabel')}>
        <PasswordInput ref={password} name="password" autoComplete="current-password" disabled={busy} />
      </Field>
      <StepButtons vm={vm} />
    </PaneForm>
  );
}

export function OtpStep({ vm, info }: { vm: BindVM; info: BindInfo }) {
  const busy = Boolean(vm.busy);
  // Choosing SMS starts the sending at once, so this input begins disabled and gets its first
  // focus when that request ends. It needs no autoFocus for this.
  const code = useFocusAfterRequest(busy);
  // Serves as the hint of the code field. The link's button type matters because it stands inside
  // the form, where a submit button would send the code off.
  const destination = (
    <>
      {loginT('bind.otp.sentTo')} {info.masked_phone ?? loginT('bind.otp.fallbackPhone')}
      {' · '}
      <button type="button" className="vz-link" disabled={busy} onClick={() => void vm.resendOtp()}>
        {loginT('bind.otp.resend')}
      </button>
    </>
  );
  return (
    <PaneForm onSubmit={(form) => void vm.submitOtp(shownText(form, 'code'))}>
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
      <Field label={loginT('bind.otp.label')} hint={destination}>
        <VZInput
          ref={code}
          size="lg"
          name="code"
          autoComplete="one-time-code"
          inputMode="numeric"
          maxLength={OTP_LENGTH}
          disabled={busy}
        />
      </Field>
      <StepButtons vm={vm} />
    </PaneForm>
  );
}

function StepButtons({ vm }: { vm: BindVM }) {
  // Back is disabled during both kinds of request, matching the VM, which ignores it then. Submit
  // shows itself loading only for its own check and is merely disabled while a code is being sent.
  return (
    <div className="vz-login__row">
      <VZButton size="lg" disabled={Boolean(vm.busy)} onClick={() => vm.back()}>
        {loginT('common.back')}
      </VZButton>
      <VZButton
        className="vz-login__grow"
        type="submit"
        variant="primary"
        size="lg"
        loading={vm.busy === 'verifying'}
        disabled={vm.busy === 'sending'}
      >
        {loginT('bind.submit')}
      </VZButton>
    </div>
  );
}

/** An input loses the focus while it is disabled, and the user is going to type there next. */
function useFocusAfterRequest(busy: boolean) {
  const input = useRef<HTMLInputElement>(null);
  // Starts as false, so a form that opens without a request does not move the focus.
  const wasBusy = useRef(false);
  // Runs after the render that enables the input again, because a disabled input cannot take the
  // focus. Only the change of `busy` from true to false focuses; the old value is compared before
  // it is overwritten.
  useEffect(() => {
    if (wasBusy.current && !busy) input.current?.focus();
    wasBusy.current = busy;
  }, [busy]);
  return input;
}
