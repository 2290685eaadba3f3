import { usePointerEffects } from '../mediaQueries';
import { followPointer } from './followPointer';
import './OnboardingCustomCursor.css';

/** Replaces the mouse pointer over the intro by a dot and a ring that trails it. */
export function OnboardingCustomCursor() {
  if (!usePointerEffects()) return null;
  return (
    <div ref={attach} className="vz-onboarding-cursor" aria-hidden>
      <span className="vz-onboarding-cursor__ring" />
      <span className="vz-onboarding-cursor__dot" />
    </div>
  );
}

function attach(cursor: HTMLDivElement): (() => void) | undefined {
  const area = cursor.closest<HTMLElement>('.vz-onboarding-intro');
  return area ? followPointer(area, cursor) : undefined;
}
