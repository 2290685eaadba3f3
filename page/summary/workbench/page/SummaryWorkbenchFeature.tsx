/*
 * Builds the workbench page around one view model: the header, then the conversation or the state
 * of its history, the referenced summary beside it, the pickers and the save dialog. Data comes
 * down from the view model and its controller, and user actions go back as calls to their methods.
 * While the history is awaited there is no composer, so code that focuses the field has to allow
 * for its absence. The page itself keeps little more than the ref to that field and an id.
 */
import { type RefObject, useEffect, useId, useRef } from 'react';
import { afterDialogs } from '@/framework/controls/afterDialogs';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Notice } from '@/framework/controls/Notice';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { VZButton } from '@/framework/controls/VZButton';
import { beginWriting } from '@/framework/focus/writing';
import { lateView } from '@/framework/late/lateView';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SaveTitleDialog } from '../../create/SaveTitleDialog';
import { useSummaryMessaging } from '../../port/SummaryMessagingContext';
import { TemplateSelectorModal } from '../../templates/TemplateSelectorModal';
import { derivePlaceholderKey } from '../model/placeholder';
import { contextItemsFromScope } from '../protocol/scopeContext';
import { ConversationLog } from '../view/ConversationLog';
import { WorkbenchComposer } from '../view/WorkbenchComposer';
import { ScopePickers } from './ScopePickers';
import { WorkbenchHeader } from './WorkbenchHeader';
import { type WorkbenchSetting, WorkbenchVM } from './WorkbenchVM';
import './SummaryWorkbenchFeature.css';

interface SummaryWorkbenchFeatureProps extends WorkbenchSetting {
  maxTimeRangeDays: number;
}

/** It draws Markdown, which the conversation doesn't need. */
const SummaryReferenceSidePanel = lateView(() =>
  import('../../create/references/SummaryReferenceSidePanel').then((code) => code.SummaryReferenceSidePanel),
);

/** A conversation with the agent, in which a summary is scoped, drafted, revised and at last saved. */
export function SummaryWorkbenchFeature(props: SummaryWorkbenchFeatureProps) {
  const messaging = useSummaryMessaging();
  // The view model calls onOpenTask through this at the moment it is needed, so it reaches the
  // callback of the latest props and not the one it was created with.
  const latest = useLatest(props);
  const vm = useViewModel(
    () => new WorkbenchVM({ ...props, onOpenTask: (taskId) => latest().onOpenTask(taskId) }, messaging),
  );
  const { controller, reference } = vm;
  // Ties the header's reference button to the side panel that it opens, through aria-controls.
  const panelId = useId();

  const field = useRef<HTMLTextAreaElement>(null);
  const area = useFocusRescue(field);
  useEffect(() => {
    // The requests are counted, not flagged, so a second request changes the dependency and runs
    // the effect again. At 0 nobody has asked yet. The focus waits for dialogs, which might
    // otherwise take it back.
    if (vm.focusRequests > 0) afterDialogs(() => field.current?.focus());
  }, [vm.focusRequests]);
  // The menu's own page is there without being asked for.
  const isAskedFor = props.source !== 'summary_home';
  const { awaitsHistory } = controller;
  // The composer is first drawn when the history has arrived, so awaitsHistory has to be a
  // dependency: the effect then runs once more and finds the field.
  useEffect(() => {
    if (isAskedFor && !awaitsHistory) beginWriting(field.current);
  }, [isAskedFor, awaitsHistory]);

  return (
    <section className="vz-workbench" data-writing-place>
      <WorkbenchHeader vm={vm} referencePanelId={panelId} />
      <div ref={area} className="vz-workbench__body">
        <div className="vz-workbench__conversation">
          {awaitsHistory ? <AwaitedHistory vm={vm} /> : <Conversation vm={vm} field={field} />}
        </div>
        {reference.isOpen && (
          <div className="vz-workbench__quoted">
            <SummaryReferenceSidePanel id={panelId} taskId={reference.task?.task_id} onClose={reference.toggle} />
          </div>
        )}
      </div>
      <UnsavedDraft key={vm.session} vm={vm} />
      <ScopePickers vm={vm} maxTimeRangeDays={props.maxTimeRangeDays} />
      <SaveTitleDialog
        title={vm.saveTitle}
        isSaving={controller.activity === 'saving'}
        error={vm.notice}
        onChange={vm.changeSaveTitle}
        onSave={vm.save}
        onCancel={vm.closeSaveDialog}
      />
    </section>
  );
}

/** Whoever gives a draft up for a new session stays on the page, and is asked about the next one, too. */
function UnsavedDraft({ vm }: { vm: WorkbenchVM }) {
  // The hook sits in a component of its own so that the session used as its key can mount it
  // afresh without mounting the whole page again.
  useUnfinishedWork(vm);
  return null;
}

function AwaitedHistory({ vm }: { vm: WorkbenchVM }) {
  const { t } = useI18n();
  // History that is awaited while nothing runs has failed to load, so below this the notice
  // becomes the title, next to a button that tries again.
  if (vm.isBusy) {
    return (
      <p className="vz-workbench__loading" role="status">
        {t('summary.workbench.loadingHistory')}
      </p>
    );
  }
  // The focus is asked for after the attempt, since a composer exists only if it succeeded.
  const resume = () => void vm.resume().then(vm.focusComposer);
  return (
    <EmptyState error title={vm.notice} action={<VZButton onClick={resume}>{t('summary.common.retry')}</VZButton>} />
  );
}

function Conversation({ vm, field }: { vm: WorkbenchVM; field: RefObject<HTMLTextAreaElement | null> }) {
  const { t } = useI18n();
  // The notice appears above the composer only while the save dialog is closed, because that
  // dialog shows the same notice as its own error. Once the conversation has started, the template
  // choice disappears and the composer treats the template as fixed.
  const { controller, scopeEditor, hasStarted, isBusy, notice } = vm;
  const { model, steps } = controller;
  return (
    <>
      {model.messages.length > 0 && (
        <ConversationLog
          model={model}
          steps={steps}
          isAnswering={controller.isAnswering}
          isBusy={isBusy}
          onAction={vm.act}
        />
      )}
      {!hasStarted && (
        <div className="vz-workbench__templates">
          <TemplateSelectorModal
            visible
            inline
            value={model.scope.template ?? undefined}
            onChange={scopeEditor.chooseTemplate}
          />
        </div>
      )}
      {notice && vm.saveTitle === undefined && <Notice tone="error">{notice}</Notice>}
      <WorkbenchComposer
        text={vm.text}
        placeholder={t(derivePlaceholderKey(model, isBusy))}
        sendLabel={t(`summary.workbench.composer.${vm.canGenerate ? 'generate' : 'send'}`)}
        canSend={vm.canSend}
        isBusy={isBusy}
        field={field}
        items={contextItemsFromScope(model.scope)}
        kinds={vm.contextKinds}
        isTemplateFixed={hasStarted}
        onType={vm.type}
        onSend={vm.send}
        onOpen={scopeEditor.open}
        onRemove={scopeEditor.remove}
      />
    </>
  );
}
