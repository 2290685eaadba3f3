/*
 * Shows a repeat rule as a row of controls without keeping state of its own. Each edit hands the
 * owner a complete new `Rhythm`, which comes back as a prop. Edits of the count, unit or day go
 * through `changeDays`, which also clears `legacyCron`, while an edit of the time keeps it. Before
 * the rhythm is validated or saved, `toScheduleConfig` has to turn it into a config with a whole
 * number.
 */
import type { ReactNode } from 'react';
import { NumberField } from '@/framework/controls/NumberField';
import { Select } from '@/framework/controls/Select';
import { useI18n } from '@/framework/text/I18nProvider';
import { type ScheduleConfig, type ScheduleUnit, timeOptions, WEEKDAY_KEYS } from '../service/scheduleRules';
import './RhythmFields.css';

/** While it is edited, the number may be missing. It counts as 1 then. */
export interface Rhythm extends Omit<ScheduleConfig, 'every'> {
  /**
   * The key itself stays required, so whoever builds a `Rhythm` has to state that the count is
   * missing.
   */
  every: number | undefined;
}

/**
 * A missing count becomes 1 and 2.7 becomes 2. A 0 stays 0, because `??` replaces only null and
 * undefined, so the caller still has to validate the result.
 */
export function toScheduleConfig(rhythm: Rhythm): ScheduleConfig {
  return { ...rhythm, every: Math.trunc(rhythm.every ?? 1) };
}

interface RhythmFieldsProps {
  rhythm: Rhythm;
  error?: ReactNode;
  /**
   * Gets the whole rhythm, not just the changed field, so a state setter can be passed directly.
   */
  onChange(rhythm: Rhythm): void;
}

/**
 * Starts at 1 and has no gaps, as `DaySelect` numbers its options by position.
 */
const DAYS_OF_MONTH = Array.from({ length: 31 }, (_, index) => index + 1);

/** "Every 2 weeks on Monday at 09:00", each word of it a field. */
export function RhythmFields({ rhythm, error, onChange }: RhythmFieldsProps) {
  const { t } = useI18n();
  const { unit, every, time } = rhythm;
  // The labels get the count so that their wording can follow it, as in "week" for 1.
  const units: { value: ScheduleUnit; label: string }[] = [
    { value: 'day', label: t('summary.schedule.config.unitDay', { values: { count: every } }) },
    { value: 'week', label: t('summary.schedule.config.unitWeek', { values: { count: every } }) },
    { value: 'month', label: t('summary.schedule.config.unitMonth', { values: { count: every } }) },
  ];
  // A time that isn't among `timeOptions` goes in front as an option of its own. Without it the
  // select would have no option for its current value.
  const times = timeOptions.some(({ value }) => value === time)
    ? timeOptions
    : [{ value: time, label: time }, ...timeOptions];
  /** Any other day or interval replaces the rule of an older schedule. */
  const changeDays = (change: Partial<Rhythm>) => onChange({ ...rhythm, ...change, legacyCron: undefined });

  return (
    <fieldset className="vz-rhythm">
      <legend>{t('summary.schedule.config.frequency')}</legend>
      <div className="vz-rhythm__line">
        <span>{t('summary.schedule.config.everyPrefix')}</span>
        <NumberField
          className="vz-rhythm__count"
          aria-label={t('summary.schedule.config.everyPrefix')}
          value={every}
          min={1}
          max={9999}
          onChange={(count) => changeDays({ every: count })}
        />
        <Select
          aria-label={t('summary.schedule.config.frequency')}
          options={units}
          value={unit}
          onChange={(value) => changeDays({ unit: value })}
        />
        {unit === 'week' && (
          <DaySelect
            prefix={t('summary.schedule.config.onWeekdayPrefix')}
            label={t('summary.schedule.config.weekdayLabel')}
            placeholder={t('summary.schedule.config.weekdayPlaceholder')}
            days={WEEKDAY_KEYS.map((key) => t(`summary.cron.weekdayNames.${key}`))}
            day={rhythm.dayOfWeek}
            onChange={(dayOfWeek) => changeDays({ dayOfWeek })}
          />
        )}
        {unit === 'month' && (
          <DaySelect
            prefix={t('summary.schedule.config.onDayOfMonthPrefix')}
            label={t('summary.schedule.config.dayOfMonthFieldLabel')}
            placeholder={t('summary.schedule.config.dayOfMonthPlaceholder')}
            days={DAYS_OF_MONTH.map((day) => t('summary.schedule.config.dayOfMonthLabel', { values: { day } }))}
            day={rhythm.dayOfMonth}
            onChange={(dayOfMonth) => changeDays({ dayOfMonth })}
          />
        )}
        <div className="vz-rhythm__part">
          <span>{t('summary.schedule.config.atPrefix')}</span>
          <Select
            aria-label={t('summary.schedule.config.time')}
            options={times}
            value={time}
            onChange={(value) => onChange({ ...rhythm, time: value })}
          />
        </div>
      </div>
      {unit === 'month' && <p className="vz-rhythm__hint">{t('summary.schedule.config.dayOfMonthHint')}</p>}
      {error && (
        <p className="vz-rhythm__hint vz-rhythm__hint--error" role="alert">
          {error}
        </p>
      )}
    </fieldset>
  );
}

interface DaySelectProps {
  prefix: string;
  label: string;
  placeholder: string;
  /**
   * In order, since the position decides the number: the third name is day 3.
   */
  days: readonly string[];
  /** From 1, and 0 for none. */
  day: number | undefined;
  onChange(day: number): void;
}

/**
 * Select values are strings, so the day is turned into one and back. With no day set, the value is
 * '0' and the placeholder shows. That option is disabled, so a day can be replaced by another but
 * not taken back to none.
 */
function DaySelect({ prefix, label, placeholder, days, day = 0, onChange }: DaySelectProps) {
  const options = days.map((name, index) => ({ value: String(index + 1), label: name }));
  return (
    <div className="vz-rhythm__part">
      <span>{prefix}</span>
      <Select
        aria-label={label}
        options={[{ value: '0', label: placeholder, disabled: true }, ...options]}
        value={String(day)}
        onChange={(value) => onChange(Number(value))}
      />
    </div>
  );
}
