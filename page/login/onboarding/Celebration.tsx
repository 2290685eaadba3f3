/*
 * Draws the burst of confetti that ends the onboarding and works out the point it starts from. The
 * particles are computed once, when the module loads, so each burst has the same pattern and only
 * the origin differs. Each particle receives its target and turn as style variables and its delay
 * as an inline style.
 */
import type { Point } from './OnboardingVM';
import { styleVariables } from './styleVariables';
import './Celebration.css';

const PARTICLES_PER_RING = 23;
/** Confetti is the same in both themes. */
const CELEBRATION_COLORS = ['#7C3AED', '#06B6D4', '#F59E0B', '#10B981', '#F8FAFC'];

/** Two rings that fan out upward; the outer one starts later and turns the other way. */
const CELEBRATION_PARTICLES = Array.from({ length: 2 * PARTICLES_PER_RING }, (_, id) => {
  const place = id % PARTICLES_PER_RING;
  const outer = id >= PARTICLES_PER_RING;
  // From -168 degrees at place 0 to -9.6 at place 22. The y axis of the screen points down, so the
  // negative sines send the particles up.
  const angle = ((-168 + 7.2 * place) * Math.PI) / 180;
  // The inner ring reaches 110 to 146 px, the outer 154 to 210 px. Particle 0 ends at tx -108, ty
  // -23.
  const distance = outer ? 154 + 14 * (place % 5) : 110 + 12 * (place % 4);
  return {
    id,
    tx: Math.round(Math.cos(angle) * distance),
    ty: Math.round(Math.sin(angle) * distance),
    rotate: outer ? -120 - 13 * place : 140 + 17 * place,
    delay: (outer ? 44 : 0) + 11 * place,
    color: CELEBRATION_COLORS[place % CELEBRATION_COLORS.length],
  };
});

export function Celebration({ origin }: { origin: Point }) {
  return (
    <div className="vz-onboarding-celebration" style={{ left: origin.x, top: origin.y }} aria-hidden>
      <span className="vz-onboarding-celebration__flash" />
      <span className="vz-onboarding-celebration__ring" />
      {CELEBRATION_PARTICLES.map(({ id, tx, ty, rotate, delay, color }) => (
        <span
          key={id}
          className="vz-onboarding-celebration__particle"
          style={{
            background: color,
            animationDelay: `${delay}ms`,
            ...styleVariables({ '--vz-particle-to': `${tx}px ${ty}px`, '--vz-particle-turn': `${rotate}deg` }),
          }}
        />
      ))}
    </div>
  );
}

/** The pointer, or the button's centre for a click by keyboard, which reports 0, 0. */
export function getCompletionOrigin(
  click: Pick<MouseEvent, 'clientX' | 'clientY'> | undefined,
  button: Element | null,
): Point {
  // One positive coordinate is enough, so a click at the very edge, such as 0, 12, still counts as
  // a pointer.
  if (click && (click.clientX > 0 || click.clientY > 0)) return { x: click.clientX, y: click.clientY };
  // Without a button the centre of the window serves.
  const box = button?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  return { x: box.left + box.width / 2, y: box.top + box.height / 2 };
}
