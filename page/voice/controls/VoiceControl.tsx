/*
 * Draws the microphone button from what the view model reports, and hangs a mode menu and a
 * floating pill on it. The view model owns the phase; only the button's element is state here.
 * Each render works out from the phase whether the button can be used, whether it offers the menu,
 * what it is called and whether the pill shows. A click goes back to the view model, which starts
 * or stops, and its next phase decides the next drawing.
 */
import { ChevronDown, Mic } from 'lucide-react';
import { useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useModeMenu } from './useModeMenu';
import type { VoiceControlVM } from './VoiceControlVM';
import { VoicePill } from './VoicePill';
import './voiceControls.css';

interface VoiceControlProps {
  vm: VoiceControlVM;
  /** The button's name while nothing happens. */
  title: string;
  size: 'sm' | 'md';
  hasMenu: boolean;
  /** A small arrow tells of the menu. */
  showsArrow?: boolean;
  /** Says "edit" of an edit. Otherwise the words are the same in both modes. */
  namesMode?: boolean;
  disabled?: boolean;
  /** What the pill floats above, if not the button. */
  pillAnchor?: () => Element | null;
  pillGap: number;
  className?: string;
}

/** The microphone button with its menu and its pill. There is none while nobody could recognise speech. */
export function VoiceControl(props: VoiceControlProps) {
  const { vm, showsArrow = false, disabled = false, pillAnchor } = props;
  const { t } = useI18n();
  // State and not a ref, so that the arrival of the element renders again and the menu and the
  // pill get something to stand by.
  const [button, setButton] = useState<HTMLButtonElement | null>(null);
  const { phase, isPreparing } = vm;
  // Only an idle button can be unusable. If the network drops during a recording, the button still
  // has to stop it.
  const isUnusable = phase === 'idle' && (disabled || !vm.isUsable);
  const offersMenu = props.hasMenu && phase === 'idle' && !isUnusable && !isPreparing;
  const modes = useModeMenu(vm, button, offersMenu);
  // Stands below the hooks, which must run in every render. When voice input goes away during a
  // recording, the button stays until the phase is idle again.
  if (phase === 'idle' && !vm.runtime.isVoiceEnabled) return null;

  const isEdit = props.namesMode && vm.mode === 'edit_only';
  const working = isEdit ? 'editing' : 'transcribing';
  const showsPill = phase === 'recording' || phase === 'transcribing';

  function titleNow(): string {
    // The order matters: a key that is held leaves the phase idle, so `isPreparing` has to be
    // asked before the idle titles.
    if (phase === 'recording') return t('base.voiceInput.action.stopRecording');
    if (phase === 'transcribing') return t(`base.voiceInput.status.${working}Dots`);
    if (isPreparing) return t('base.voiceInput.status.preparingDots');
    return vm.isUsable ? props.title : t('base.voiceInput.title.networkUnavailable');
  }

  const title = titleNow();
  return (
    <>
      {/* The menu and the pill stand where the tooltip would. */}
      <Tooltip content={!offersMenu && !showsPill && title}>
        <VZButton
          ref={setButton}
          variant="ghost"
          size={props.size}
          iconOnly
          keepFocus
          icon={
            <>
              <Mic />
              {showsArrow && <ChevronDown className="vz-vib__arrow" />}
            </>
          }
          className={classNames(
            'vz-vib',
            showsArrow && 'vz-vib--with-arrow',
            showsPill && 'vz-vib--recording',
            isPreparing && 'vz-vib--preparing',
            isUnusable && 'vz-vib--unusable',
            props.className,
          )}
          aria-label={title}
          aria-disabled={isUnusable || phase === 'transcribing' || undefined}
          tabIndex={isUnusable ? -1 : undefined}
          {...modes.buttonProps}
          onClick={() => {
            modes.close();
            vm.press();
          }}
        />
      </Tooltip>
      {modes.menu}
      {showsPill && (
        <VoicePill
          anchor={pillAnchor?.() ?? button}
          gap={props.pillGap}
          isRecording={phase === 'recording'}
          label={
            phase === 'recording'
              ? t(`base.voiceInput.mode.${isEdit ? 'edit' : 'input'}`)
              : t(`base.voiceInput.status.${working}`)
          }
        />
      )}
    </>
  );
}
