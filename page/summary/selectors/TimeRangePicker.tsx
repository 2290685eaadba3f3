import { useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { countDays, DAY_IN_MS, endOfLocalDay, startOfLocalDay } from '../service/timeRanges';
import { validateTimeRange } from '../service/times';
import { DateRangeField, type PickedDays } from './DateRangeField';

/** Whole days: the start of the first and the end of the last. */
export interface DateRange {
  start: Date;
  end: Date;
}

interface TimeRangePickerProps {
  value: DateRange | undefined;
  /** Gets nothing while what the field shows is no valid range, so that an older one isn't taken for it. */
  onChange(range: DateRange | undefined): void;
}

export function TimeRangePicker({ value, onChange }: TimeRangePickerProps) {
  const { t } = useI18n();
  const [days, setDays] = useState<PickedDays>({ first: value?.start, last: value?.end });
  const problem = problemOf(days);

  function pick(picked: PickedDays) {
    const { first, last } = picked;
    setDays(picked);
    const isValid = first && last && !problemOf(picked);
    onChange(isValid ? { start: startOfLocalDay(first), end: endOfLocalDay(last) } : undefined);
  }

  return (
    <DateRangeField
      label={t('summary.generation.timeRange')}
      firstLabel={t('summary.timeRange.startPlaceholder')}
      lastLabel={t('summary.timeRange.endPlaceholder')}
      days={days}
      max={new Date()}
      error={problem}
      onChange={pick}
    />
  );
}

function problemOf({ first, last }: PickedDays): string | undefined {
  // Of the days only their number counts, and not how many hours they have.
  return first && last && validateTimeRange(new Date(0), new Date(countDays(first, last) * DAY_IN_MS));
}
