/*
 * Edits a stored schedule completely: title, mode, rhythm, time range and sources. Input lives in
 * two states, `rhythm` for the repeat rule and `fields` for the rest, and each render merges them
 * into `saved`, the record that `submit` hands over. The check for unfinished work looks at that
 * same record, so only differences that would be stored count. The rhythm is validated on
 * submitting, not while it is edited.
 */
import { useState } from 'react';
import { Field } from '@/framework/controls/Field';
import { Select } from '@/framework/controls/Select';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { cutText } from '@/framework/format/cutText';
import { useKeptForm } from '@/framework/leaving/kept/useKeptForm';
import { useChanged } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { SourceSelector } from '../selectors/SourceSelector';
import { getModeLabel, getTimeRangeTypeOptions } from '../service/labels';
import { type ScheduleFields, type ScheduleItem, SummaryMode, TimeRangeType } from '../service/records';
import {
  type ScheduleConfig,
  scheduleItemToConfig,
  scheduleToParams,
  validateScheduleConfig,
} from '../service/scheduleRules';
import { toSourceRefs } from '../service/sources';
import { type Rhythm, RhythmFields, toScheduleConfig } from './RhythmFields';
import './ScheduleForm.css';

/**
 * The title is cut to this while typing, and the hint appears once it is reached, not when it is
 * passed.
 */
const MAX_TITLE_LENGTH = 1000;
const MODES = Object.values(SummaryMode);

interface ScheduleFormProps {
  schedule: ScheduleItem;
  saving: boolean;
  /** Also gets the rhythm as it was entered, which a usage event names. */
  onSubmit(fields: ScheduleFields, rhythm: ScheduleConfig): void;
  onCancel(): void;
}

/** All of a stored schedule. It reads the schedule once. */
export function ScheduleForm({ schedule, saving, onSubmit, onCancel }: ScheduleFormProps) {
  const { t } = useI18n();
  // Passed as a function so that the conversion runs at mounting and not at each render.
  const [rhythm, setRhythm] = useState<Rhythm>(() => scheduleItemToConfig(schedule));
  // The defaults give each control a value when the record lacks the field. They replace undefined
  // only, not null.
  const [fields, setFields] = useState(() => {
    const { title = '', summary_mode = SummaryMode.BY_GROUP, sources = [] } = schedule;
    const { time_range_type = TimeRangeType.LAST_7_DAYS } = schedule;
    return { title, summary_mode, time_range_type, sources };
  });
  const config = toScheduleConfig(rhythm);
  // The title is trimmed here and not in the state, so a space at its end survives while the user
  // is still typing: "Weekly " is saved as "Weekly". The schedule's parameters are spread last and
  // would win over a field of the same name.
  const saved = { ...fields, title: fields.title.trim(), ...scheduleToParams(config) };
  // Sources are compared in the form that `toSourceRefs` gives them. Removing a source and adding
  // it again by its ID therefore counts as no change.
  const close = useKeptForm(
    {
      kind: `schedule:${schedule.schedule_id}`,
      fields: { rhythm, fields },
      isChanged: useChanged({ ...saved, sources: toSourceRefs(fields.sources) }),
      isSaving: saving,
      // Both states have to be restored together, and `kept` has the shape given as `fields`
      // above.
      takeUp(kept) {
        setRhythm(kept.rhythm);
        setFields(kept.fields);
      },
    },
    onCancel,
  );
  const [error, setError] = useState<string>();
  // Builds on the fields of the current render. Changes that belong together have to go into one
  // call, or the later call would undo the earlier one.
  const change = (changed: Partial<typeof fields>) => setFields({ ...fields, ...changed });
  const isTitleFull = fields.title.length >= MAX_TITLE_LENGTH;

  // Setting the error in either case also clears the message of an earlier attempt once the rhythm
  // is valid.
  function submit() {
    const problem = validateScheduleConfig(config);
    setError(problem);
    if (!problem) onSubmit(saved, config);
  }

  return (
    <div className="vz-schedule-form">
      <Field
        label={t('summary.schedule.form.title')}
        error={isTitleFull && t('summary.common.charLimitReached', { values: { count: MAX_TITLE_LENGTH } })}
      >
        <VZInput
          placeholder={t('summary.schedule.form.titlePlaceholder')}
          value={fields.title}
          onChange={(title) => change({ title: cutText(title, MAX_TITLE_LENGTH) })}
        />
      </Field>
      <Field label={t('summary.schedule.form.mode')}>
        <NumberSelect
          options={MODES.map((value) => ({ value, label: getModeLabel(value) }))}
          value={fields.summary_mode}
          onChange={(summary_mode) => change({ summary_mode })}
        />
      </Field>
      <RhythmFields rhythm={rhythm} error={error} onChange={setRhythm} />
      <Field label={t('summary.schedule.form.timeRange')}>
        <NumberSelect
          options={getTimeRangeTypeOptions()}
          value={fields.time_range_type}
          onChange={(time_range_type) => change({ time_range_type })}
        />
      </Field>
      <section className="vz-schedule-form__sources" aria-label={t('summary.schedule.form.source')}>
        <h3>{t('summary.schedule.form.source')}</h3>
        <SourceSelector value={fields.sources} onChange={(sources) => change({ sources })} />
      </section>
      <footer className="vz-schedule-form__actions">
        <VZButton disabled={saving} onClick={close}>
          {t('summary.common.cancel')}
        </VZButton>
        <VZButton variant="primary" disabled={fields.sources.length === 0} loading={saving} onClick={submit}>
          {t('summary.common.save')}
        </VZButton>
      </footer>
    </div>
  );
}

interface NumberSelectProps<Value extends number> {
  options: readonly { value: Value; label: string }[];
  value: Value;
  onChange(value: Value): void;
}

/**
 * The select works with strings, so numbers are converted on the way in and out. The cast holds
 * because the enabled values all come from `options`, which are of type `Value`.
 */
function NumberSelect<Value extends number>({ options, value, onChange }: NumberSelectProps<Value>) {
  return (
    <Select
      options={options.map((option) => ({ value: String(option.value), label: option.label }))}
      value={String(value)}
      onChange={(text) => onChange(Number(text) as Value)}
    />
  );
}
