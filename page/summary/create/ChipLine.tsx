/*
 * Draws chips with remove buttons on a single line and replaces those that don't fit by a count.
 * Every chip stays in the list, because the layout effect measures them all there; the resulting
 * number then marks the later ones as hidden. It measures again when the chips or the width of the
 * line change.
 */
import { X } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { Tooltip } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import { countFittingChips } from './fittingChips';
import './ChipLine.css';

interface Chip {
  id: string;
  name: string;
  icon: ReactNode;
}

/** The line is as wide as its chips, if it can be. */
const ROUNDING = 0.5;

/** What is chosen, on one line. Those that don't fit are counted, and named in a tooltip. */
export function ChipLine({ chips, onRemove }: { chips: readonly Chip[]; onRemove(id: string): void }) {
  const { t } = useI18n();
  const line = useRef<HTMLUListElement>(null);
  const [fitting, setFitting] = useState(chips.length);
  // With 7 chips of which 4 fit this is 3, shown as "...+3". Right after chips are removed,
  // fitting can still be the old, larger number, hence the floor of 0.
  const hidden = Math.max(0, chips.length - fitting);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other chips have other widths
  useLayoutEffect(() => {
    const list = line.current;
    if (!list) return;
    const measure = () => {
      const widthOf = (element: Element) => element.getBoundingClientRect().width;
      setFitting(countFittingChips([...list.querySelectorAll('li')].map(widthOf), widthOf(list) + ROUNDING));
    };
    // Done in the layout effect, so the count is corrected before the browser paints.
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(list);
    // The effect runs again for each new chips array, so callers should keep the same array while
    // its content is unchanged; otherwise each render measures again and replaces the observer.
    return () => observer.disconnect();
  }, [chips]);

  return (
    <ul ref={line} className="vz-chip-line">
      {chips.map(({ id, name, icon }, index) => (
        <li key={id} data-hidden={index >= fitting || undefined}>
          {icon}
          <CutText>{name}</CutText>
          <IconButton
            size="sm"
            tooltip={false}
            icon={<X />}
            label={t('base.common.remove', { values: { name } })}
            onClick={() => onRemove(id)}
          />
        </li>
      ))}
      {hidden > 0 && (
        <Tooltip content={chips.map(({ name }) => name).join('、')}>
          <span className="vz-chip-line__rest">{`...+${hidden}`}</span>
        </Tooltip>
      )}
    </ul>
  );
}
