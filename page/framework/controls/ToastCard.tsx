import { X } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import { type Tone, ToneIcon } from './ToneIcon';
import { VZButton } from './VZButton';
import './ToastCard.css';

export interface ToastOptions {
  /** A quieter second line. */
  description?: ReactNode;
  /** Seconds; 0 keeps the toast until it is closed. By default 4, with an action 8, and failures stay. */
  duration?: number;
  /** A button that runs `onClick` and closes the toast. */
  action?: { label: string; onClick: () => void };
  /** Whether there is a close button. A toast that stays always has one. */
  closable?: boolean;
}

interface ToastCardProps extends ToastOptions {
  tone: Tone;
  content: ReactNode;
  onClose: () => void;
}

function defaultDuration(tone: Tone, hasAction: boolean): number {
  if (tone === 'error') return 0;
  return hasAction ? 8 : 4;
}

export function ToastCard({
  tone,
  content,
  description,
  action,
  closable = true,
  duration = defaultDuration(tone, !!action),
  onClose,
}: ToastCardProps) {
  const { t } = useI18n();
  const card = useRef<HTMLDivElement>(null);
  const [hovered, setHovered] = useState(false);
  const [focused, setFocused] = useState(false);
  const [leaving, setLeaving] = useState(false);
  const leave = () => setLeaving(true);

  // The time starts anew when the user has turned away from the toast.
  const counting = duration > 0 && !hovered && !focused;
  useEffect(() => {
    if (!counting) return;
    const timer = setTimeout(() => setLeaving(true), duration * 1000);
    return () => clearTimeout(timer);
  }, [counting, duration]);

  useEffect(() => {
    if (!leaving) return;
    const animations = card.current?.getAnimations?.() ?? [];
    void Promise.allSettled(animations.map((animation) => animation.finished)).then(onClose);
  }, [leaving, onClose]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the handlers only hold the timer
    <div
      ref={card}
      className={classNames('vz-toast', `vz-toast--${tone}`, leaving && 'vz-toast--leaving')}
      role={tone === 'error' ? 'alert' : 'status'}
      inert={leaving}
      onPointerMove={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    >
      <ToneIcon tone={tone} size={20} />
      <div className="vz-toast__text">
        <div className={classNames(description != null && 'vz-toast__title')}>{content}</div>
        {description != null && <div className="vz-toast__description">{description}</div>}
      </div>
      {action && (
        <VZButton
          size="sm"
          keepFocus
          onClick={() => {
            leave();
            action.onClick();
          }}
        >
          {action.label}
        </VZButton>
      )}
      {(closable || duration <= 0) && (
        <VZButton
          className="vz-toast__close"
          variant="ghost"
          size="sm"
          iconOnly
          keepFocus
          icon={<X />}
          aria-label={t('base.common.close')}
          onClick={leave}
        />
      )}
    </div>
  );
}
