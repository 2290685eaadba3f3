/*
 * Renders the form that starts a summary from a typed topic or a chosen template. SummaryCreateVM
 * holds the topic, the template and the submission, while TemplatesVM drives the gallery. Typing,
 * dictation and the gallery all hand their input to SummaryCreateVM, and each render derives from
 * its topic and template which parts appear. The gallery shows while the topic is blank, the
 * applied line once there is both a topic and a template.
 */
import { Sparkles } from 'lucide-react';
import { useRef } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';
import { SUMMARY_INPUT_MAX_LENGTH } from '../service/requestTexts';
import { TemplateGallery } from '../templates/TemplateGallery';
import { TemplatesVM } from '../templates/TemplatesVM';
import type { CreationSetting } from './announceTask';
import { SourceBlock } from './SourceBlock';
import { SummaryCreateVM } from './SummaryCreateVM';
import { templatesHost } from './templatesHost';

/** A topic, or a template in its place, what to read, and one button. */
export function TopicForm({ setting }: { setting: () => CreationSetting }) {
  const { t } = useI18n();
  // The setting goes in as a function, not as a snapshot. The footer calls it again on each render
  // and offers documents only when there is no channel.
  const vm = useViewModel(() => new SummaryCreateVM(setting));
  const sources = useViewModel(() => vm.sources);
  const templates = useViewModel(() => new TemplatesVM(templatesHost));
  // Shared by three users: the text area sets it, the voice button receives it, and the handlers
  // below return the focus through it.
  const field = useRef<HTMLTextAreaElement>(null);
  const { topic, template, isSubmitting, error } = vm;
  // Blanks alone count as empty: two spaces show 2 in the counter, yet the gallery stays open and
  // the applied line stays hidden.
  const isEmpty = topic.trim() === '';
  // Dictation may write a topic while one of its dialogs is open.
  const showsTemplates = isEmpty || Boolean(templates.editor || templates.doomed);

  return (
    <>
      <div className="vz-summary-create__body">
        <VZTextArea
          ref={field}
          autoFocus
          minRows={3}
          maxRows={14}
          aria-label={t('summary.create.topicPlaceholder')}
          placeholder={t('summary.create.topicPlaceholder')}
          value={topic}
          onChange={vm.type}
        />
        <div className="vz-summary-create__count">
          <span>{`${topic.length}/${SUMMARY_INPUT_MAX_LENGTH}`}</span>
          <VoiceInputButton
            inputRef={field}
            showModeMenu
            getCurrentText={() => vm.topic}
            onTranscribed={vm.addDictation}
          />
        </div>
        {topic.length >= SUMMARY_INPUT_MAX_LENGTH && (
          <Notice tone="warning">
            {t('summary.common.charLimitReached', { values: { count: SUMMARY_INPUT_MAX_LENGTH } })}
          </Notice>
        )}
        {!isEmpty && template && (
          <div className="vz-summary-create__applied">
            <span>{t('summary.templates.custom.applied', { values: { name: template.label } })}</span>
            <VZButton
              variant="ghost"
              size="sm"
              onClick={() => {
                // This button is rendered only while there is a template, so it disappears along
                // with it.
                vm.dropTemplate();
                // Without this the focus would be lost with the removed button.
                field.current?.focus();
              }}
            >
              {t('summary.templates.custom.reselect')}
            </VZButton>
          </div>
        )}
        {showsTemplates && (
          <TemplateGallery
            vm={templates}
            onChoose={(chosen) => {
              // The gallery leaves the page once the topic is filled and neither of its dialogs is
              // open, taking the clicked element with it. The focus therefore moves on to the
              // field.
              vm.applyTemplate(chosen);
              field.current?.focus();
            }}
          />
        )}
      </div>
      <footer className="vz-summary-create__foot">
        <SourceBlock choice={sources} withDocuments={!setting().channel} withMembers />
        <VZButton
          variant="primary"
          icon={<Sparkles />}
          loading={isSubmitting}
          disabled={!vm.canSubmit}
          onClick={vm.submit}
        >
          {t(isSubmitting ? 'summary.create.submitting' : 'summary.create.start')}
        </VZButton>
      </footer>
      {error && <Notice tone="error">{error}</Notice>}
    </>
  );
}
