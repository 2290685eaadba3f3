/*
 * Draws a header row: an optional back button, the title, then the actions. The page steers the
 * Done button through one `FinishButtonState`, which the header makes and hands over at mount and
 * which the button takes as its state. Going back and finishing are left to the callbacks.
 */
import { ArrowLeft } from 'lucide-react';
import { type ReactNode, useEffectEvent, useLayoutEffect, useState } from 'react';
import { IconButton } from '../controls/IconButton';
import { useI18n } from '../text/I18nProvider';
import { FinishButton } from './FinishButton';
import { type FinishButtonContext, FinishButtonState } from './finishButtonState';
import './headers.css';

interface VZViewQueueHeaderProps {
  title?: ReactNode;
  onBack?: () => void;
  hideBack?: boolean;
  backDisabled?: boolean;
  showFinishButton?: boolean;
  onFinished?: () => void;
  /** Called at mount with the means to set the Done button's state. */
  onFinishButtonContext?: (context: FinishButtonContext) => void;
  /** Stands after the Done button. */
  action?: ReactNode;
}

/** The header that a page pushed into a plain view queue draws for itself. */
export function VZViewQueueHeader({
  title,
  onBack,
  hideBack,
  backDisabled,
  showFinishButton,
  onFinished,
  onFinishButtonContext,
  action,
}: VZViewQueueHeaderProps) {
  const { t } = useI18n();
  // Made once for the life of the header: a new one per render would leave the page holding a
  // state that the button no longer uses.
  const [finishButton] = useState(() => new FinishButtonState());

  // Reads the current callback without being a dependency, so a callback that changes later is not
  // called again. It runs even while `showFinishButton` is off.
  const handOver = useEffectEvent(() => onFinishButtonContext?.(finishButton));
  useLayoutEffect(() => {
    handOver();
  }, []);

  return (
    <div className="vz-viewqueueheader" data-desktop-chrome="header">
      <div className="vz-viewqueueheader__row" data-desktop-chrome="layout">
        <div>
          {!hideBack && (
            <IconButton
              tooltip={false}
              icon={<ArrowLeft />}
              label={t('base.common.back')}
              disabled={backDisabled}
              onClick={() => onBack?.()}
            />
          )}
        </div>
        <div className="vz-viewqueueheader__title">{title}</div>
        <div className="vz-viewqueueheader__actions">
          {showFinishButton && <FinishButton state={finishButton} onFinish={onFinished} />}
          {action}
        </div>
      </div>
    </div>
  );
}
