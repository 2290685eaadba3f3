/*
 * Draws the part of the connector form for usage examples, questions with answers, and notes, each
 * as a ListEditor over one array of `vm.draft`. No list state lives here: an entry's change goes
 * back to ListEditor, the resulting array comes out of its `onChange`, and `vm.edit` takes it as a
 * patch with that one field. In 'review' mode a section for the new version's submission follows
 * the lists.
 */
import { VZInput } from '@/framework/controls/VZInput';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';
import { SubmissionFields } from '../../parts/SubmissionFields';
import type { ConnectorFormVM } from './ConnectorFormVM';
import { MAXLEN } from './connectorDraft';
import { FormSection } from './FormSection';
import { ListEditor } from './ListEditor';

/**
 * Examples and notes are plain strings, so `blank` is an empty string and `change` can go to the
 * input as it is, without a wrapper.
 */
export function DocsStep({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  return (
    <>
      <ListEditor
        title={t('mcp.create.sectionExamples')}
        description={t('mcp.create.sectionExamplesDesc')}
        items={vm.draft.usageExamples}
        blank=""
        addText={t('mcp.create.usageExampleAdd')}
        removeText={t('mcp.create.usageExampleRemove')}
        emptyText={t('mcp.create.emptyExamples')}
        onChange={(usageExamples) => vm.edit({ usageExamples })}
      >
        {(example, change) => (
          <VZInput value={example} placeholder={t('mcp.create.usageExamplePlaceholder')} onChange={change} />
        )}
      </ListEditor>
      <Faqs vm={vm} />
      <ListEditor
        title={t('mcp.create.sectionNotes')}
        description={t('mcp.create.sectionNotesDesc')}
        items={vm.draft.notes}
        blank=""
        addText={t('mcp.create.notesAdd')}
        removeText={t('mcp.create.notesRemove')}
        emptyText={t('mcp.create.emptyNotes')}
        onChange={(notes) => vm.edit({ notes })}
      >
        {(note, change) => (
          <VZInput
            value={note}
            maxLength={MAXLEN.text}
            placeholder={t('mcp.create.notesPlaceholder')}
            onChange={change}
          />
        )}
      </ListEditor>
      {vm.mode === 'review' && <NewVersion vm={vm} />}
    </>
  );
}

/**
 * An entry has two fields but `change` takes a whole entry, so each input spreads `faq` before it
 * sets its own. Typing "Why?" into a blank entry gives { question: 'Why?', answer: '' }; without
 * the spread the answer would be lost.
 */
function Faqs({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  return (
    <ListEditor
      title={t('mcp.create.sectionFaqs')}
      description={t('mcp.create.sectionFaqsDesc')}
      items={vm.draft.faqs}
      blank={{ question: '', answer: '' }}
      addText={t('mcp.create.faqAdd')}
      removeText={t('mcp.create.faqRemove')}
      emptyText={t('mcp.create.emptyFaqs')}
      onChange={(faqs) => vm.edit({ faqs })}
    >
      {(faq, change) => (
        <>
          <VZInput
            value={faq.question}
            maxLength={MAXLEN.text}
            placeholder={t('mcp.create.faqQuestionPlaceholder')}
            onChange={(question) => change({ ...faq, question })}
          />
          <VZTextArea
            value={faq.answer}
            maxLength={MAXLEN.text}
            placeholder={t('mcp.create.faqAnswerPlaceholder')}
            onChange={(answer) => change({ ...faq, answer })}
          />
        </>
      )}
    </ListEditor>
  );
}

/**
 * SubmissionFields gets the view model itself, so no value or callback passes through here. The
 * modal's footer disables its button for as long as `vm.versionError` is set.
 */
function NewVersion({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  return (
    <FormSection title={t('mcp.review.newVersionSection')} description={t('mcp.review.newVersionSectionDesc')}>
      <SubmissionFields vm={vm} />
    </FormSection>
  );
}
