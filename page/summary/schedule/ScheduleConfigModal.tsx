/*
 * Lets the user edit the schedule of one summary in a dialog whose content exists only while it is
 * visible. All input gathers in one `Rhythm` state, from which each render derives the `config`.
 * That config is what gets validated, handed to `onConfirm` and compared to tell whether there is
 * unfinished work. Saving and closing are left to the owner, which reports progress back through
 * `saving` and `disabling`.
 */
import { useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { Field } from '@/framework/controls/Field';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { cutText } from '@/framework/format/cutText';
import { useKeptForm } from '@/framework/leaving/kept/useKeptForm';
import { useChanged } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import {
  DEFAULT_CONFIG,
  type ScheduleConfig,
  scheduleToParams,
  validateScheduleConfig,
} from '../service/scheduleRules';
import { type Rhythm, RhythmFields, toScheduleConfig } from './RhythmFields';
import './ScheduleConfigModal.css';

/**
 * Applied at each change of the text, so the state never holds a longer instruction that was typed
 * here.
 */
const MAX_INSTRUCTION_LENGTH = 8000;

interface ScheduleConfigModalProps {
  taskId: number | undefined;
  visible: boolean;
  /** Read at each opening. */
  value?: Partial<ScheduleConfig>;
  /** The task has a schedule that is on. */
  hasExisting?: boolean;
  saving?: boolean;
  disabling?: boolean;
  /** The owner closes the dialog once the schedule is saved. */
  onConfirm(config: ScheduleConfig): void;
  onCancel(): void;
  /**
   * Without it there is no button to turn the schedule off, even if `hasExisting` is set.
   */
  onDisable?(): void;
}

/** Sets up the schedule of one summary, changes it or turns it off. */
export function ScheduleConfigModal({ visible, ...props }: ScheduleConfigModalProps) {
  // Hiding unmounts the content and its state, so the next opening starts from the props again.
  return visible && <OpenModal {...props} />;
}

function OpenModal({
  taskId,
  value,
  hasExisting = false,
  saving = false,
  disabling = false,
  onConfirm,
  onCancel,
  onDisable,
}: Omit<ScheduleConfigModalProps, 'visible'>) {
  const { t } = useI18n();
  // Fields that `value` leaves out keep their defaults, but a key that is present with undefined
  // overrides its default.
  const [rhythm, setRhythm] = useState<Rhythm>({ ...DEFAULT_CONFIG, ...value });
  const config = toScheduleConfig(rhythm);
  // The kind holds the task's id, so input for one task isn't taken for that of another. What is
  // kept is the rhythm as entered, while the comparison uses the derived config: clearing a count
  // of 1 changes the field, but not the schedule.
  const leave = useKeptForm(
    {
      kind: `schedule-of:${taskId}`,
      fields: rhythm,
      isChanged: useChanged([scheduleToParams(config), config.generationInstruction]),
      isSaving: saving,
      takeUp: setRhythm,
    },
    onCancel,
  );
  // While a save runs, the short circuit skips `leave`, so closing does nothing.
  const close = () => saving || leave();

  // A config with a problem is reported and doesn't reach `onConfirm`.
  function confirm() {
    const problem = validateScheduleConfig(config);
    const complain = beginDeed('summary.common.operationFailed');
    if (problem) complain(problem);
    else onConfirm(config);
  }

  const footer = (
    <>
      {hasExisting && onDisable && (
        <VZButton className="vz-schedule__disable" variant="ghost" danger loading={disabling} onClick={onDisable}>
          {t('summary.detail.disableSchedule')}
        </VZButton>
      )}
      <VZButton disabled={saving} onClick={close}>
        {t('summary.common.cancel')}
      </VZButton>
      <VZButton variant="primary" loading={saving} onClick={confirm}>
        {t('summary.common.save')}
      </VZButton>
    </>
  );

  return (
    <VZModal visible title={t('summary.schedule.config.title')} width={560} footer={footer} onCancel={close}>
      <div className="vz-schedule">
        <p className="vz-schedule__hint">{t('summary.schedule.config.desc')}</p>
        {rhythm.legacyCron && <Notice tone="warning">{t('summary.schedule.config.legacyCronWarning')}</Notice>}
        <RhythmFields rhythm={rhythm} onChange={setRhythm} />
        <Field
          label={t('summary.detail.scheduleInstructionTitle')}
          hint={t('summary.detail.scheduleInstructionModalDesc')}
        >
          <VZTextArea
            minRows={3}
            placeholder={t('summary.detail.scheduleInstructionPlaceholder')}
            value={rhythm.generationInstruction ?? ''}
            onChange={(text) => setRhythm({ ...rhythm, generationInstruction: cutText(text, MAX_INSTRUCTION_LENGTH) })}
          />
        </Field>
      </div>
    </VZModal>
  );
}
