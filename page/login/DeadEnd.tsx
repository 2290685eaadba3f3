import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { loginT } from './texts/loginT';

/** A failure after which the only way on is to start again. */
export function DeadEnd({ text, onBack }: { text: string; onBack(): void }) {
  return (
    <div className="vz-login__stack">
      <Notice tone="error">{text}</Notice>
      <VZButton variant="primary" size="lg" block autoFocus onClick={onBack}>
        {loginT('common.backLogin')}
      </VZButton>
    </div>
  );
}
