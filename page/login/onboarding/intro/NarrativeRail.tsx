/*
 * Shows one narrative line at a time together with its number and a progress bar. A playback hook
 * decides which item is active and which is still leaving, and the markup draws both while they
 * overlap. The animated parts are hidden from assistive technology, which gets the active title as
 * one plain paragraph instead of single letters. Pointer movement goes straight into style
 * properties, without rendering again.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { usePointerEffects } from '../mediaQueries';
import { twoDigits } from '../sections';
import { styleVariables } from '../styleVariables';
import { Timers } from '../timers';
import './NarrativeRail.css';

const EXIT_ANIMATION_MS = 760;

interface NarrativeItem {
  title: string;
  emoji?: string;
}

interface NarrativeRailProps {
  items: readonly NarrativeItem[];
  /** How long each item stays, in milliseconds. The last one stays for good. */
  durations: readonly number[];
}

/** Plays lines of text one after the other, letter by letter, beside a count. */
export function NarrativeRail({ items, durations }: NarrativeRailProps) {
  const root = useRef<HTMLDivElement>(null);
  const { active, leaving } = usePlayback(items, durations);
  useParallax(root);

  // Keyed by index, an item keeps its element when it turns from active to leaving, so only its
  // class changes.
  const onScreen = leaving === undefined ? [active] : [leaving, active];
  // At least 1, so that an empty list doesn't divide by zero.
  const total = Math.max(items.length, 1);

  return (
    <div ref={root} className="vz-narrative">
      <div className="vz-narrative__numbers" aria-hidden>
        {onScreen.map((index) => (
          <span key={index} className={classNames('vz-narrative__number', index === leaving && 'is-leaving')}>
            {twoDigits(index + 1)}
          </span>
        ))}
      </div>
      <div className="vz-narrative__rail" aria-hidden>
        <span className="vz-narrative__count">{`${twoDigits(active + 1)} / ${twoDigits(total)}`}</span>
        <span className="vz-narrative__track">
          <span style={{ scale: `1 ${items.length && (active + 1) / total}` }} />
        </span>
      </div>
      <div className="vz-narrative__titles" aria-hidden>
        {onScreen.map((index) => (
          <Title key={index} item={items[index]} leaving={index === leaving} />
        ))}
      </div>
      <p className="vz-visually-hidden">{items[active]?.title}</p>
    </div>
  );
}

function Title({ item, leaving }: { item?: NarrativeItem; leaving: boolean }) {
  // Spreading splits by code point, which keeps surrogate pairs whole. A non-breaking space
  // doesn't collapse when it stands alone in its span.
  const characters = [...(item?.title ?? '').replaceAll(' ', '\u00a0')];
  return (
    <p className={classNames('vz-narrative__title', leaving && 'is-leaving')}>
      {characters.map((character, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the place is all that tells two letters apart
        <span key={index} className="vz-narrative__character" style={styleVariables({ '--vz-index': index })}>
          {character}
        </span>
      ))}
      {item?.emoji && (
        <span className="vz-narrative__character" style={styleVariables({ '--vz-index': characters.length })}>
          <span className="vz-narrative__emoji">{item.emoji}</span>
        </span>
      )}
    </p>
  );
}

function usePlayback(items: readonly NarrativeItem[], durations: readonly number[]) {
  const [playback, setPlayback] = useState<{ active: number; leaving?: number }>({ active: 0 });

  useEffect(() => {
    const timers = new Timers();
    function play(active: number): void {
      setPlayback({ active, leaving: active > 0 ? active - 1 : undefined });
      // With a duration under 760 ms the previous item's exit timer would still be pending, and
      // would set the playback back to that item.
      timers.cancel();
      timers.after(EXIT_ANIMATION_MS, () => setPlayback({ active }));
      const duration = durations[active];
      // With durations 2150, 2150 and 2900, the second item starts at 2150 ms and the third at
      // 4300 ms. The third duration isn't used here, as no item follows.
      if (active + 1 < items.length && duration !== undefined) timers.after(duration, () => play(active + 1));
    }
    play(0);
    return () => timers.cancel();
  }, [items, durations]);

  return playback;
}

/** Tells the style sheet where the pointer is, between -1 and 1 from the rail's centre. */
function useParallax(root: RefObject<HTMLElement | null>): void {
  const wanted = usePointerEffects();
  useEffect(() => {
    const rail = root.current;
    if (!wanted || !rail) return;
    const set = (axis: 'x' | 'y', value: number) =>
      rail.style.setProperty(`--vz-narrative-parallax-${axis}`, Math.min(Math.max(value, -1), 1).toFixed(3));
    const onMove = ({ clientX, clientY }: MouseEvent) => {
      const { left, top, width, height } = rail.getBoundingClientRect();
      // Full deflection is reached 220 pixels from the centre: with left 100 and width 400, a
      // pointer at 410 gives (410 - 100 - 200) / 220 = 0.5.
      set('x', (clientX - left - width / 2) / 220);
      set('y', (clientY - top - height / 2) / 180);
    };
    window.addEventListener('mousemove', onMove);
    return () => window.removeEventListener('mousemove', onMove);
  }, [root, wanted]);
}
