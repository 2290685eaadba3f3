import { Chip } from '@/framework/controls/Chip';
import { DateField } from '@/framework/controls/DateField';
import { useI18n } from '@/framework/text/I18nProvider';
import type { DateFilter, DatePreset } from '../service/searchRecords';
import { withPickedDay } from './filterRules';
import './filters.css';

const PRESETS = [
  ['today', 'base.channelSearch.filter.today'],
  ['last_7_days', 'base.channelSearch.filter.last7Days'],
  ['last_30_days', 'base.channelSearch.filter.last30Days'],
] as const;

interface DateRangeProps {
  dates: DateFilter;
  /** The owner knows by which calendar a preset counts, and what a press on the chosen one does. */
  onPreset(preset: DatePreset): void;
  /** A day was picked or removed. All three members are given, to be spread over the filters. */
  onChange(dates: DateFilter): void;
}

/** The time of sending: three presets, and a first and a last local day. */
export function DateRange({ dates, onPreset, onChange }: DateRangeProps) {
  const { t } = useI18n();
  const start = dateFromSeconds(dates.startAt);
  const end = dateFromSeconds(dates.endAt);
  return (
    <>
      <div className="vz-search-filter__chips">
        {PRESETS.map(([preset, label]) => (
          <Chip key={preset} pressed={dates.datePreset === preset} onClick={() => onPreset(preset)}>
            {t(label)}
          </Chip>
        ))}
      </div>
      <div className="vz-search-filter__days">
        <DateField
          label={t('base.channelSearch.filter.startDate')}
          value={start}
          max={end}
          onChange={(day) => onChange(withPickedDay(dates, 'startAt', day))}
        />
        <DateField
          label={t('base.channelSearch.filter.endDate')}
          value={end}
          min={start}
          onChange={(day) => onChange(withPickedDay(dates, 'endAt', day))}
        />
      </div>
    </>
  );
}

function dateFromSeconds(seconds: number | undefined): Date | undefined {
  return seconds ? new Date(seconds * 1000) : undefined;
}
