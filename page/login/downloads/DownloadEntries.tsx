/*
 * Renders the Android and the iOS button, each with its own popover that opens on hover and stays
 * after a click. The open state comes from useHoverOrPin, and that state also decides when the
 * popover's code is wanted. The button element is kept in state because it serves twice, as the
 * popover's anchor and as the place where focus returns.
 */
import { Apple, Smartphone } from 'lucide-react';
import { useState } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { lateCode } from '@/framework/late/lateCode';
import { useLateCode } from '@/framework/late/useLateCode';
import { loginT } from '../texts/loginT';
import { useHoverOrPin } from './useHoverOrPin';
import './DownloadEntries.css';

/**
 * One loader at module level serves both buttons, so no render makes a new one.
 */
const popover = lateCode(() => import('./DownloadPopover').then((m) => m.default));

/** The phone apps, for those who do not have them yet. */
export function DownloadEntries() {
  return (
    <div className="vz-downloads">
      <DownloadButton platform="android" />
      <DownloadButton platform="ios" />
    </div>
  );
}

function DownloadButton({ platform }: { platform: 'android' | 'ios' }) {
  const [button, setButton] = useState<HTMLButtonElement | null>(null);
  const { visible, hoverHandlers, togglePin, close } = useHoverOrPin();
  const Popover = useLateCode(popover, visible);

  return (
    // The popover lies inside, so the pointer stays "in" and Tab reaches it from the button.
    <div
      {...hoverHandlers}
      onKeyDownCapture={(event) => {
        // In the capture phase Escape arrives here before any handler inside the popover; other
        // keys pass through.
        if (event.key !== 'Escape') return;
        event.preventDefault();
        close();
        // Focus may sit inside the popover, which close() takes away, so it goes back to the
        // button.
        button?.focus();
      }}
    >
      <VZButton
        ref={setButton}
        variant="ghost"
        icon={platform === 'android' ? <Smartphone /> : <Apple />}
        aria-label={loginT(`download.${platform}HoverHint`)}
        aria-haspopup="dialog"
        aria-expanded={visible}
        onClick={togglePin}
      >
        {loginT(`download.${platform}`)}
      </VZButton>
      {Popover && <Popover platform={platform} anchor={button} onDismiss={close} />}
    </div>
  );
}
