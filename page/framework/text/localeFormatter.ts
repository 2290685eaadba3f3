import type { Locale } from './locale';

/** A date, milliseconds since the epoch, or a text to parse. */
type DateValue = Date | number | string;
type DateOptions = Intl.DateTimeFormatOptions;

export interface LocaleFormatter {
  currency(value: number, currency: string, options?: Intl.NumberFormatOptions): string;
  number(value: number, options?: Intl.NumberFormatOptions): string;
  date(value: DateValue, options?: DateOptions): string;
  dateTime(value: DateValue, options?: DateOptions): string;
  time(value: DateValue, options?: DateOptions): string;
  relativeTime(value: number, unit?: Intl.RelativeTimeFormatUnit): string;
}

/** `Intl` refuses these beside a date or time style. */
const COMPONENT_FIELDS = [
  'day',
  'dayPeriod',
  'era',
  'fractionalSecondDigits',
  'hour',
  'minute',
  'month',
  'second',
  'timeZoneName',
  'weekday',
  'year',
] as const;

export function createLocaleFormatter(locale: Locale): LocaleFormatter {
  const dateFormat =
    (styles: DateOptions) =>
    (value: DateValue, options: DateOptions = {}) => {
      const date = new Date(value);
      if (Number.isNaN(date.getTime())) return String(value);
      const namesComponents = COMPONENT_FIELDS.some((field) => options[field] !== undefined);
      return dateTimeFormat(locale, namesComponents ? options : { ...styles, ...options }).format(date);
    };

  return {
    currency: (value, currency, options) => value.toLocaleString(locale, { style: 'currency', currency, ...options }),
    number: (value, options) => value.toLocaleString(locale, options),
    date: dateFormat({ dateStyle: 'medium' }),
    dateTime: dateFormat({ dateStyle: 'medium', timeStyle: 'short' }),
    time: dateFormat({ timeStyle: 'short' }),
    relativeTime: (value, unit = 'day') => new Intl.RelativeTimeFormat(locale, { numeric: 'auto' }).format(value, unit),
  };
}

const dateTimeFormats = new Map<string, Intl.DateTimeFormat>();

/**
 * Making a format costs far more than using it, and long lists format a date in every row. A format keeps the time
 * zone that it was made in, so the machine's present offset is part of the key.
 */
function dateTimeFormat(locale: Locale, options: DateOptions): Intl.DateTimeFormat {
  const key = JSON.stringify([locale, new Date().getTimezoneOffset(), options]);
  let format = dateTimeFormats.get(key);
  if (!format) {
    // The lists of chats write the time of day so, in both languages.
    format = new Intl.DateTimeFormat(locale, { hourCycle: 'h23', ...options });
    dateTimeFormats.set(key, format);
  }
  return format;
}
