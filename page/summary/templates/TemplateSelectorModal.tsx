/*
 * Lets the user choose a template from the gallery, either in a dialog or as a section of the
 * page. A click is turned into the caller's kind of value and passed to `onChange`; the choice
 * itself stays with the caller. The same path serves changes made in the gallery: when the view
 * model reports that the chosen template was saved, reset or deleted, the host built here passes
 * on the new text or clears the choice.
 */
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { TemplateGallery } from './TemplateGallery';
import { TEMPLATE_FAILURES, type TemplatesHost, TemplatesVM } from './TemplatesVM';
import { type SummaryWorkbenchTemplate, topicTemplateToWorkbenchScope } from './templateChoice';

interface TemplateSelectorProps {
  visible: boolean;
  /** A section of the page instead of a dialog. */
  inline?: boolean;
  value: SummaryWorkbenchTemplate | undefined;
  /** Gets nothing when the choice is cleared. The caller decides whether a choice closes the selector. */
  onChange(template: SummaryWorkbenchTemplate | undefined): void;
  /**
   * Used by the dialog alone; the inline form has no footer and so no button to cancel or clear.
   */
  onCancel?(): void;
}

/** Chooses a template, whose text follows when it is edited. */
export function TemplateSelectorModal(props: TemplateSelectorProps) {
  // The hooks sit in the inner component, so they run only while the selector is visible.
  return props.visible ? <TemplateSelector {...props} /> : null;
}

function TemplateSelector({ inline = false, value, onChange, onCancel }: TemplateSelectorProps) {
  const { t } = useI18n();
  const latest = useLatest({ value, onChange });
  // The host gets the function `latest`, not the props, because a request may end after the caller
  // has passed a new value.
  const vm = useViewModel(() => new TemplatesVM(hostOf(latest)));
  const title = t('summary.workbench.selector.templateTitle');
  const gallery = (
    <TemplateGallery
      vm={vm}
      selectedId={value?.templateId}
      onChoose={(template) => onChange(topicTemplateToWorkbenchScope(template))}
    />
  );

  if (inline) return <section aria-label={title}>{gallery}</section>;
  return (
    <VZModal
      visible
      width={640}
      title={title}
      onCancel={onCancel}
      footer={
        <>
          <VZButton disabled={!value} onClick={() => onChange(undefined)}>
            {t('summary.workbench.selector.clearTemplate')}
          </VZButton>
          <VZButton onClick={onCancel}>{t('summary.common.cancel')}</VZButton>
        </>
      }
    >
      {gallery}
    </VZModal>
  );
}

function hostOf(latest: () => Pick<TemplateSelectorProps, 'value' | 'onChange'>): TemplatesHost {
  return {
    onDone(deed, template) {
      const { value, onChange } = latest();
      // Changes to other templates leave the choice alone, and so does a newly created one, whose
      // id isn't the chosen one.
      if (template.id !== value?.templateId) return;
      onChange(deed === 'deleted' ? undefined : topicTemplateToWorkbenchScope(template));
    },
    // The text is looked up when the request fails, not when it begins, and is the same whatever
    // the failure was.
    onBegun: (deed) => () => t(TEMPLATE_FAILURES[deed]),
  };
}
