import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { styleVariables } from '../styleVariables';
import './TrueFocus.css';

interface TrueFocusProps {
  sentence: string;
  /** Of the words out of focus, in pixels. */
  blurAmount?: number;
  /** Of one move of the focus, in seconds. */
  animationDuration?: number;
  /** In seconds. */
  pauseBetweenAnimations?: number;
  onActiveIndexChange?(index: number): void;
}

/** Brings the words of a sentence into focus one after the other, like a camera. A word can also be picked. */
export function TrueFocus({
  sentence,
  blurAmount = 4,
  animationDuration = 0.58,
  pauseBetweenAnimations = 1.55,
  onActiveIndexChange,
}: TrueFocusProps) {
  const words = sentence.split(' ').filter(Boolean);
  // A record, so that picking the word that is already in focus starts its time again too.
  const [focus, setFocus] = useState({ index: 0 });
  const period = Math.round((animationDuration + pauseBetweenAnimations) * 1000);

  useEffect(() => {
    const timer = setTimeout(() => setFocus({ index: (focus.index + 1) % words.length }), period);
    return () => clearTimeout(timer);
  }, [focus, period, words.length]);

  const report = useEffectEvent((index: number) => onActiveIndexChange?.(index));
  useEffect(() => report(focus.index), [focus.index]);

  const root = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = root.current;
    if (!element) return;
    // An observer reports once at the start too, and after layout, so measuring never forces one.
    const observer = new ResizeObserver(() => frameWord(element, focus.index));
    observer.observe(element);
    return () => observer.disconnect();
  }, [focus.index]);

  return (
    <div
      ref={root}
      className="vz-true-focus"
      style={styleVariables({ '--vz-focus-blur': `${blurAmount}px`, '--vz-focus-duration': `${animationDuration}s` })}
    >
      {words.map((word, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a word may occur twice, and none ever moves
          key={index}
          type="button"
          className="vz-true-focus__word"
          aria-pressed={index === focus.index}
          onClick={() => setFocus({ index })}
        >
          {word}
        </button>
      ))}
      <span className="vz-true-focus__frame" />
    </div>
  );
}

function frameWord(root: HTMLElement, index: number): void {
  const word = root.children[index];
  if (!(word instanceof HTMLElement)) return;
  const box = { x: word.offsetLeft, y: word.offsetTop, width: word.offsetWidth, height: word.offsetHeight };
  for (const [name, pixels] of Object.entries(box)) root.style.setProperty(`--vz-focus-${name}`, `${pixels}px`);
}
