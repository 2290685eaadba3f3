import { VZButton } from '@/framework/controls/VZButton';
import { loginT } from '../texts/loginT';

interface SendCodeButtonProps {
  sending: boolean;
  /** Seconds until another code may be asked for. */
  countdown: number;
  /** True when the code is on its way. */
  onSend(): Promise<boolean>;
}

export function SendCodeButton({ sending, countdown, onSend }: SendCodeButtonProps) {
  /** The button counts down then and can't keep the focus, and the code is what the user types next. */
  async function send({ form }: HTMLButtonElement) {
    if (!(await onSend()) || document.activeElement !== document.body) return;
    form?.querySelector<HTMLElement>('[autocomplete=one-time-code]')?.focus();
  }

  return (
    <VZButton
      className="vz-login__send-code"
      size="lg"
      loading={sending}
      disabled={countdown > 0}
      onClick={(event) => void send(event.currentTarget)}
    >
      {countdown > 0 ? `${countdown}s` : loginT('sendCode')}
    </VZButton>
  );
}
