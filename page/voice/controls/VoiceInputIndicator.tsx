/*
 * Draws the composer's voice button by joining one view model to the shared control. The field and
 * chat context go into the view model, which comes back with the shortcut and speaking mode that
 * the title is built from. The card is handed on as a function, because its ref is filled only
 * after the first render.
 */
import type { RefObject } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { getVoiceOs, voiceShortcutLabel } from '../settings/voiceShortcuts';
import type { DictationField } from './placement';
import { useVoiceInput } from './useVoiceInput';
import { VoiceControl } from './VoiceControl';
import type { VoiceControlHost } from './VoiceControlVM';

const PILL_GAP = 20;

interface VoiceInputIndicatorProps extends Pick<VoiceControlHost, 'getChatContext'> {
  field: DictationField;
  /** The pill floats above it. */
  cardRef: RefObject<HTMLElement | null>;
  onRecordingStarted?(): void;
}

/** The microphone in the composer's bar. */
export function VoiceInputIndicator({ field, cardRef, getChatContext, onRecordingStarted }: VoiceInputIndicatorProps) {
  const { t } = useI18n();
  const vm = useVoiceInput({ place: 'composer', field: () => field, getChatContext, onStarted: onRecordingStarted });
  // A disabled shortcut wins over the speaking mode: the title is then the plain "input" one, even
  // under "hold".
  const withKey = vm.speakingMode === 'hold' ? 'inputLongPressShortcut' : 'inputShortcut';
  const title = t(`base.voiceInput.title.${vm.shortcut === 'disabled' ? 'input' : withKey}`, {
    values: { shortcut: voiceShortcutLabel(vm.shortcut, getVoiceOs()) },
  });

  return (
    <VoiceControl
      vm={vm}
      title={title}
      size="md"
      hasMenu
      showsArrow
      namesMode
      pillAnchor={() => cardRef.current}
      pillGap={PILL_GAP}
    />
  );
}
