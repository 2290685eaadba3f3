import { autoUpdate, offset, shift, useFloating } from '@floating-ui/react';
import { useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { floatingHost, onFloatingHostChange } from '@/framework/controls/dialogStack';
import { Spinner } from '@/framework/controls/Spinner';

const EDGE = 8;
/** The height of each bar at its peak, as a share of the wave's. */
const BARS = [0.3, 0.5, 0.8, 0.55, 0.35, 0.7, 1, 0.65, 0.4, 0.85, 0.6, 0.95, 0.5, 0.75, 0.45, 0.3];

interface VoicePillProps {
  anchor: Element | null;
  /** Between the pill and its anchor, in pixels. */
  gap: number;
  label: string;
  isRecording: boolean;
}

/** Shows that the microphone is open, and then that the text is on its way. No dialog may cover it. */
export function VoicePill({ anchor, gap, label, isRecording }: VoicePillProps) {
  const host = useSyncExternalStore(onFloatingHostChange, floatingHost);
  const { refs, floatingStyles } = useFloating({
    elements: { reference: anchor },
    placement: 'top',
    strategy: 'fixed',
    middleware: [offset(gap), shift({ padding: EDGE, crossAxis: true })],
    whileElementsMounted: autoUpdate,
  });

  return createPortal(
    <div ref={refs.setFloating} className="vz-voice-pill" style={floatingStyles} role="status" aria-label={label}>
      <span className="vz-voice-pill__label">{label}</span>
      <span className="vz-voice-pill__motion" aria-hidden>
        {isRecording ? <Wave /> : <Spinner />}
      </span>
    </div>,
    host,
  );
}

function Wave() {
  return [...BARS.entries()].map(([bar, peak]) => (
    <span
      key={bar}
      className="vz-voice-pill__bar"
      style={{ height: `${peak * 100}%`, animationDelay: `${bar * -170}ms` }}
    />
  ));
}
