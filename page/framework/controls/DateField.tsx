import { Calendar } from 'lucide-react';
import { useEffect, useEffectEvent, useRef } from 'react';
import { dateFormat, formatShortWeekday } from '../format/time';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import './VZInput.css';
import './DateField.css';

interface DateFieldProps {
  /** Names the field, and stands in it while it is empty. */
  label: string;
  value: Date | undefined;
  /** The first and the last day that can be picked. */
  min?: Date;
  max?: Date;
  /** Gets the start of the local day, or nothing when the calendar was cleared. */
  onChange(day: Date | undefined): void;
  className?: string;
}

const inputText = (date: Date | undefined) => date && dateFormat(date, 'yyyy-MM-dd');

/** A button that shows a day in the client's own form and opens the browser's calendar. */
export function DateField({ label, value, min, max, onChange, className }: DateFieldProps) {
  // The weekday follows the language.
  useI18n();
  const input = useRef<HTMLInputElement>(null);
  // With a time and no zone the text is read as local; a bare date would be UTC.
  const choose = useEffectEvent((text = '') => onChange(text ? new Date(`${text}T00:00`) : undefined));
  const shown = value && `${dateFormat(value, 'yyyy/MM/dd')} ${formatShortWeekday(value)}`;

  // React's `onChange` also comes with each month that is leafed through and each day that an arrow key passes.
  useEffect(() => {
    const field = input.current;
    const onChoice = () => choose(field?.value);
    field?.addEventListener('change', onChoice);
    return () => field?.removeEventListener('change', onChoice);
  }, []);

  function openCalendar() {
    if (!input.current) return;
    input.current.value = inputText(value) ?? '';
    input.current.showPicker();
  }

  return (
    <div className={classNames('vz-input', 'vz-date-field', className)}>
      <button
        type="button"
        className={classNames('vz-input__control', !shown && 'vz-date-field__placeholder')}
        aria-label={shown && `${label} ${shown}`}
        aria-haspopup="dialog"
        onClick={openCalendar}
      >
        {shown ?? label}
      </button>
      <Calendar aria-hidden />
      <input ref={input} type="date" aria-hidden tabIndex={-1} min={inputText(min)} max={inputText(max)} />
    </div>
  );
}
