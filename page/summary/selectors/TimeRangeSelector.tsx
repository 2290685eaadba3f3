/*
 * Offers preset ranges, a custom range and a way to clear the limit, and tells the caller of a
 * range only once it is valid. The range in force is the caller's `value`; what is kept here is
 * whether the custom fields were asked for and the days picked so far. A preset or a clearing goes
 * straight through `choose`, while the date fields go through `pick`, which holds back a half or
 * invalid range and otherwise calls `choose` as well.
 */
import { useState } from 'react';
import { Chip } from '@/framework/controls/Chip';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import {
  countDays,
  createCustomTimeRange,
  createLastDaysTimeRange,
  LONG_RANGE_WARNING_DAYS,
  PRESET_DAYS,
  presetDaysForValue,
  type SummaryTimeRange,
  scopeDates,
} from '../service/timeRanges';
import { DateRangeField, type PickedDays } from './DateRangeField';
import './TimeRangeSelector.css';

/**
 * The names of the preset texts matter, since they are put together from the number of days.
 */
export interface TimeRangeSelectorLabels {
  last7Days: string;
  last15Days: string;
  last30Days: string;
  custom: string;
  clear: string;
  startPlaceholder: string;
  endPlaceholder: string;
  customRangeAriaLabel: string;
  invalidOrder: string;
  maxDaysExceeded(maxDays: number): string;
  longRangeWarning: string;
  formatCustomRange(first: Date, last: Date): string;
}

interface TimeRangeSelectorProps {
  value: SummaryTimeRange | null;
  onChange(range: SummaryTimeRange | null): void;
  labels: TimeRangeSelectorLabels;
  maxDays: number;
  disabled?: boolean;
  /** The moment that the presets count back from; by default that of the first drawing. */
  now?: Date;
}

/** The last days up to today, days of one's own choice, or no limit. */
export function TimeRangeSelector({
  value,
  onChange,
  labels,
  maxDays,
  disabled = false,
  now: givenNow,
}: TimeRangeSelectorProps) {
  // Stays the same for the life of the component, so that a preset is made from and compared with
  // one moment rather than a later one at each drawing.
  const [created] = useState(() => new Date());
  const now = givenNow ?? created;
  const preset = presetDaysForValue(value, now);
  const dates = scopeDates(value);
  // Stays empty for a preset, so the custom fields opened from one start blank instead of showing
  // its days.
  const [first, last] = (!preset && dates) || [];
  const [wantsCustom, setWantsCustom] = useState(false);
  /** What is being picked, until it is a range. */
  const [picked, setPicked] = useState<PickedDays>();
  // Asking for custom days does not touch `value`: the old range stays in force until a valid one
  // is picked.
  const isCustom = wantsCustom || (value !== null && !preset);
  const error = picked && problemOf(picked, maxDays, labels);
  // Looks at the range in force and not at the days being picked; the warning gives way to an
  // error below.
  const isLong = dates !== null && countDays(...dates) > LONG_RANGE_WARNING_DAYS;

  // Both resets are needed: leftover picked days would hide the new value in the fields, and a set
  // flag would keep them open beside a preset.
  function choose(range: SummaryTimeRange | null) {
    setWantsCustom(false);
    setPicked(undefined);
    onChange(range);
  }

  function pick(days: PickedDays) {
    // Has to be the same days that the fields show, as the comparison below tells by object which
    // of them was changed.
    const shown = picked ?? { first, last };
    // As in any calendar of ranges, another first day begins a new range.
    const isNewRange = shown.first && shown.last && days.first !== shown.first;
    // With the 3rd to the 9th shown, picking the 5th as first day leaves only the 5th, and the
    // range in force stays until a last day follows. Picking another last day keeps the first.
    const next = isNewRange ? { first: days.first } : days;
    if (next.first && next.last && !problemOf(next, maxDays, labels)) {
      choose(createCustomTimeRange(next.first, next.last, labels.formatCustomRange(next.first, next.last)));
    } else {
      // Keeps an invalid pair too, so that the fields show it together with its error.
      setPicked(next);
    }
  }

  return (
    <div className="vz-time-range">
      <div className="vz-time-range__presets">
        {PRESET_DAYS.map((days) => {
          // A preset of 7 days reads `last7Days`, so another preset needs a label named in the
          // same way.
          const label = labels[`last${days}Days`];
          return (
            <Chip
              key={days}
              pressed={days === preset}
              disabled={disabled || days > maxDays}
              onClick={() => choose(createLastDaysTimeRange(now, days, label))}
            >
              {label}
            </Chip>
          );
        })}
        <Chip
          pressed={isCustom}
          disabled={disabled}
          onClick={() => {
            setWantsCustom(true);
            setPicked(undefined);
          }}
        >
          {labels.custom}
        </Chip>
        {value && (
          <VZButton variant="ghost" size="sm" disabled={disabled} onClick={() => choose(null)}>
            {labels.clear}
          </VZButton>
        )}
      </div>
      {isCustom && (
        <DateRangeField
          label={labels.customRangeAriaLabel}
          firstLabel={labels.startPlaceholder}
          lastLabel={labels.endPlaceholder}
          days={picked ?? { first, last }}
          max={now}
          error={error}
          onChange={pick}
        />
      )}
      {value && <p className="vz-time-range__label">{value.label}</p>}
      {isLong && !error && <Notice tone="warning">{labels.longRangeWarning}</Notice>}
    </div>
  );
}

/**
 * A pair with a missing day is unfinished and not wrong, so it gives no message; `pick` checks for
 * both days by itself.
 */
function problemOf({ first, last }: PickedDays, maxDays: number, labels: TimeRangeSelectorLabels): string | undefined {
  if (!first || !last) return undefined;
  const days = countDays(first, last);
  if (days < 1) return labels.invalidOrder;
  // The limit itself is allowed: with `maxDays` at 30, 30 days pass and 31 give the message.
  return days > maxDays ? labels.maxDaysExceeded(maxDays) : undefined;
}
