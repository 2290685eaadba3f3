import { VZButton } from '@/framework/controls/VZButton';
import { loginT } from '../texts/loginT';

interface SendCodeButtonProps {
  sending: boolean;
  /** Seconds until another code may be asked for. */
  countdown: number;
  onSend(): void;
}

export function SendCodeButton({ sending, countdown, onSend }: SendCodeButtonProps) {
  return (
    <VZButton className="vz-login__send-code" size="lg" loading={sending} disabled={countdown > 0} onClick={onSend}>
      {countdown > 0 ? `${countdown}s` : loginT('sendCode')}
    </VZButton>
  );
}
