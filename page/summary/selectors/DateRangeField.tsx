/*
 * Draws two date fields as one labelled group and reports both days whenever either changes. It
 * keeps no state and does not check their order; the caller does that and passes the `error` to
 * show.
 */
import { useId } from 'react';
import { DateField } from '@/framework/controls/DateField';
import './DateRangeField.css';

/** What two date fields hold, of which each may be empty. */
export interface PickedDays {
  first?: Date;
  last?: Date;
}

interface DateRangeFieldProps {
  label: string;
  firstLabel: string;
  lastLabel: string;
  days: PickedDays;
  /** The last day that can be picked. */
  max: Date;
  error?: string;
  onChange(days: PickedDays): void;
}

export function DateRangeField({ label, firstLabel, lastLabel, days, max, error, onChange }: DateRangeFieldProps) {
  // Ties the message to the group for screen readers, and is referred to only while there is an
  // error.
  const errorId = useId();
  return (
    <fieldset className="vz-date-range" aria-label={label} aria-describedby={error && errorId}>
      <DateField label={firstLabel} value={days.first} max={max} onChange={(first) => onChange({ ...days, first })} />
      <span aria-hidden>–</span>
      <DateField label={lastLabel} value={days.last} max={max} onChange={(last) => onChange({ ...days, last })} />
      {error && (
        <p id={errorId} className="vz-date-range__error" role="alert">
          {error}
        </p>
      )}
    </fieldset>
  );
}
