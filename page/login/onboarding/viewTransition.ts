import { flushSync } from 'react-dom';

const ACTIVE_ATTRIBUTE = 'data-zuno-onboarding-vt';
const DURATION_VARIABLE = '--vz-onboarding-vt-duration';
const CLIP_FROM_VARIABLE = '--vz-onboarding-vt-clip-from';
const EASING = 'cubic-bezier(0.42, 0, 0.18, 1)';

export interface OnboardingTransition {
  duration?: number;
  /** Changes the state. What it draws is what the circle reveals. */
  onTransition(): void;
  onFinished?(): void;
}

/** Reveals the next state in a circle that grows from the window's centre. False: nothing started, nothing is called. */
export function runOnboardingViewTransition({
  duration = 1240,
  onTransition,
  onFinished,
}: OnboardingTransition): boolean {
  if (!document.startViewTransition) return false;

  const { width, height } = window.visualViewport ?? { width: innerWidth, height: innerHeight };
  const clipPath = getCircleClipPaths(width / 2, height / 2, Math.hypot(width, height) / 2);
  const root = document.documentElement;
  root.setAttribute(ACTIVE_ATTRIBUTE, 'active');
  root.style.setProperty(DURATION_VARIABLE, `${duration}ms`);
  root.style.setProperty(CLIP_FROM_VARIABLE, clipPath[0]);

  function cleanUp(): void {
    root.removeAttribute(ACTIVE_ATTRIBUTE);
    root.style.removeProperty(DURATION_VARIABLE);
    root.style.removeProperty(CLIP_FROM_VARIABLE);
  }

  let transition: ViewTransition;
  try {
    transition = document.startViewTransition(() => flushSync(onTransition));
  } catch {
    cleanUp();
    return false;
  }

  let circle: Animation | undefined;
  function growCircle(): void {
    circle = root.animate(
      { clipPath },
      { duration, easing: EASING, fill: 'forwards', pseudoElement: '::view-transition-new(root)' },
    );
  }
  // A hidden or resized window skips the animation. The state has changed all the same.
  transition.ready.then(growCircle).catch(() => {});

  function settle(): void {
    circle?.cancel();
    cleanUp();
    onFinished?.();
  }
  transition.finished.then(settle, settle);
  return true;
}

function getCircleClipPaths(x: number, y: number, radius: number): [from: string, to: string] {
  return [`circle(0px at ${x}px ${y}px)`, `circle(${radius}px at ${x}px ${y}px)`];
}
