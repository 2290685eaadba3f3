/*
 * Draws the dialog from one RegenerateVM, which holds what is chosen and typed; the only React
 * state here is whether the chat selector is open. A change goes to the view model through
 * chooseMode, edit or type, which notifies its listener, and RegenerateDialog then draws
 * everything below it again. The dialog stands as long as the view model has a form. Whether it
 * may be submitted, and which missing settings it asks for, is decided there too.
 */
import { useId, useRef, useState } from 'react';
import { Field } from '@/framework/controls/Field';
import { RadioGroup } from '@/framework/controls/RadioGroup';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';
import { ChatSelectorModal } from '../../selectors/ChatSelectorModal';
import { knownSourceName } from '../../selectors/knownNames';
import { TimeRangePicker } from '../../selectors/TimeRangePicker';
import { chatOfSource, sourceOfChat } from '../../service/sources';
import type { RegenerateVM } from './RegenerateVM';
import './RegenerateDialog.css';

/** Asks how a summary is to be changed, or what its schedule still needs. */
export function RegenerateDialog({ regenerate }: { regenerate: RegenerateVM }) {
  useListener(regenerate);
  // Stands outside the check for a form, because typed text outlives a closed dialog and still
  // counts as unfinished.
  useUnfinishedWork(regenerate);
  // Without a form OpenDialog is unmounted, so each opening starts with the chat selector closed.
  return regenerate.form && <OpenDialog regenerate={regenerate} />;
}

function OpenDialog({ regenerate }: { regenerate: RegenerateVM }) {
  const { t } = useI18n();
  const [choosesChats, setChoosesChats] = useState(false);
  const { form, isSubmitting } = regenerate;
  if (!form) return null;

  // With onCompleted the mode choice is left out, so the mode stays the one that open() was given,
  // which is 'full' when SchedulingVM asks.
  const isForSchedule = form.onCompleted !== undefined;
  const action = regenerate.mode === 'refine' ? 'summary.detail.refineAction' : 'summary.detail.regenerate';
  return (
    <>
      <VZModal
        visible
        width={480}
        title={t(isForSchedule ? 'summary.generation.completeConfig' : 'summary.detail.adjustSummaryTitle')}
        className="vz-regenerate"
        onCancel={regenerate.close}
        footer={
          <>
            <VZButton onClick={regenerate.close}>{t('summary.common.cancel')}</VZButton>
            <VZButton variant="primary" disabled={!regenerate.maySubmit} onClick={() => void regenerate.confirm()}>
              {isSubmitting
                ? t('summary.create.submitting')
                : t(isForSchedule ? 'summary.generation.continueSchedule' : action)}
            </VZButton>
          </>
        }
      >
        {!isForSchedule && <ModeChoice regenerate={regenerate} />}
        <MissingSettings regenerate={regenerate} onChooseChats={() => setChoosesChats(true)} />
        <RequestField regenerate={regenerate} />
      </VZModal>
      <ChatSelectorModal
        visible={choosesChats}
        selected={form.sources.flatMap((source) => chatOfSource(source) ?? [])}
        onCancel={() => setChoosesChats(false)}
        onConfirm={(chats) => {
          // The chosen chats replace the list as a whole. No stored source is lost by it, as the
          // button that leads here shows only while the task has none.
          regenerate.edit({ sources: chats.map(sourceOfChat) });
          setChoosesChats(false);
        }}
      />
    </>
  );
}

/**
 * Switching loses no text, for the view model keeps one for each mode. A task that needs a service
 * upgrade can still be refined; only 'full' is barred, and maySubmit refuses it as well.
 */
function ModeChoice({ regenerate }: { regenerate: RegenerateVM }) {
  const { t } = useI18n();
  const { needsServiceUpgrade } = regenerate;
  return (
    <RadioGroup
      ariaLabel={t('summary.detail.adjustSummaryTitle')}
      options={[
        { value: 'refine', label: t('summary.detail.refineModeTitle'), note: t('summary.detail.refineModeDesc') },
        {
          value: 'full',
          label: t('summary.detail.fullRegenerateModeTitle'),
          note: t(
            needsServiceUpgrade ? 'summary.generation.serviceUpgradeRequired' : 'summary.detail.fullRegenerateModeDesc',
          ),
          disabled: needsServiceUpgrade,
        },
      ]}
      value={regenerate.mode}
      onChange={regenerate.chooseMode}
    />
  );
}

/** What an agent's task may not have kept. */
function MissingSettings({ regenerate, onChooseChats }: { regenerate: RegenerateVM; onChooseChats(): void }) {
  // The rows depend on the stored task, not on the form, so a row stays once it is filled in: with
  // two chats picked, form.sources has two entries while the task still has none.
  const { t } = useI18n();
  const id = useId();
  const { form, asksForSources, asksForRange } = regenerate;
  if (!form || !(asksForSources || asksForRange)) return null;
  const names = form.sources.map(knownSourceName).join('、');
  return (
    <div className="vz-regenerate__settings">
      {asksForSources && (
        <div>
          <span id={id}>{t('summary.generation.sources')}</span>
          <VZButton aria-describedby={id} onClick={onChooseChats}>
            {names || t('summary.generation.selectSources')}
          </VZButton>
        </div>
      )}
      {asksForRange && (
        <div>
          <span aria-hidden>{t('summary.generation.timeRange')}</span>
          <TimeRangePicker value={form.range} onChange={(range) => regenerate.edit({ range })} />
        </div>
      )}
      <p>{t('summary.generation.savedByDefault')}</p>
    </div>
  );
}

/**
 * The hint counts as the view model does: by code points for a full run of an agent's task that
 * supports it, else by UTF-16 units. An emoji such as U+1F600 is 1 in the first case and 2 in the
 * second.
 */
function RequestField({ regenerate }: { regenerate: RegenerateVM }) {
  const { t } = useI18n();
  const area = useRef<HTMLTextAreaElement>(null);
  const isFeedback = regenerate.mode === 'refine';
  return (
    <Field
      label={t(isFeedback ? 'summary.detail.refineFeedbackLabel' : 'summary.detail.regenerateTopicLabel')}
      hint={`${regenerate.textLength}/${regenerate.limit}`}
    >
      <VZTextArea
        ref={area}
        autoFocus
        minRows={3}
        maxRows={10}
        placeholder={t(
          isFeedback ? 'summary.detail.refineFeedbackPlaceholder' : 'summary.detail.regenerateTopicPlaceholder',
        )}
        value={regenerate.text}
        onChange={regenerate.type}
        suffix={
          <VoiceInputButton
            inputRef={area}
            size="sm"
            showModeMenu
            getCurrentText={regenerate.dictatedText}
            onRecordingStart={regenerate.startDictation}
            onTranscribed={regenerate.addDictation}
          />
        }
      />
    </Field>
  );
}
