/*
 * Draws a fixed picture with a title and a hint below it. The members are drawn around their own
 * origin and moved into place by a translation, so the ends of the link lines must be adjusted by
 * hand when a member moves. The drawing is hidden from screen readers, which get the two
 * translated texts.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import './EmptyStateIllustration.css';

/** The content column while nothing is open: people and bots, gathered around one conversation. */
export function EmptyStateIllustration() {
  const { t } = useI18n();
  return (
    <div className="vz-main-empty">
      <svg className="vz-main-empty__drawing" width="240" height="152" viewBox="0 0 240 152" aria-hidden="true">
        <path className="vz-main-empty__links" d="M67 45 88 58M57 108 86 92M173 42 152 56M184 105 154 91" />
        <rect className="vz-main-empty__centre" x="92" y="48" width="56" height="56" rx="17" />
        <path className="vz-main-empty__bubble" d="M109.6 81.2 108 88l7.2-1.6a11.4 11.4 0 1 0-5.6-5.2Z" />
        <path className="vz-main-empty__dots" d="M115 76h.01M120 76h.01M125 76h.01" />
        <Person x={46} y={32} hue={5} />
        <Person x={205} y={115} hue={3} />
        <Bot x={37} y={119} />
        <Bot x={193} y={29} />
      </svg>
      <p className="vz-main-empty__title">{t('app.main.empty.title')}</p>
      <p className="vz-main-empty__hint">{t('app.main.empty.hint')}</p>
    </div>
  );
}

/**
 * The origin is the middle of the circle. `hue` selects a CSS variable: 5 gives `--vz-avatar-5`.
 */
function Person({ x, y, hue }: { x: number; y: number; hue: number }) {
  return (
    <g className="vz-main-empty__member" transform={`translate(${x} ${y})`} color={`var(--vz-avatar-${hue})`}>
      <circle className="vz-main-empty__ground" r="18" />
      <circle cy="-3" r="4" />
      <path d="M-7 8a7 7 0 0 1 14 0" />
    </g>
  );
}

/**
 * The square reaches 16 units to each side of the origin, so a bot at x 37 spans 21 to 53.
 */
function Bot({ x, y }: { x: number; y: number }) {
  return (
    <g className="vz-main-empty__member" transform={`translate(${x} ${y})`}>
      <rect className="vz-main-empty__ground" x="-16" y="-16" width="32" height="32" rx="10" />
      <rect x="-7" y="-4" width="14" height="11" rx="2.5" />
      <path d="M0-4v-3.5M-2.5 .5v2M2.5 .5v2" />
    </g>
  );
}
