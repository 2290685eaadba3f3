/*
 * Connects each kind of context to the dialog that chooses it. The scope editor's picker names the
 * dialog to show, the current scope supplies what is already selected, and a confirmed choice goes
 * to one of the editor's choose methods, which applies it and closes the dialog. Cancelling just
 * clears the picker. Some dialogs have field names of their own, so scope entries are converted on
 * the way in, and the editor converts the choice back.
 */
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { SummaryReferencePicker } from '../../create/references/SummaryReferencePicker';
import { ChatSelectorModal } from '../../selectors/ChatSelectorModal';
import { DocumentSelectorModal } from '../../selectors/documents/DocumentSelectorModal';
import { TimeRangeSelector, type TimeRangeSelectorLabels } from '../../selectors/TimeRangeSelector';
import { MAX_SCOPE_CHATS, scopeChannelsToCandidates } from '../model/scope';
import type { WorkbenchVM } from './WorkbenchVM';

/** The dialogs in which the user chooses what the summary covers. One is open at most. */
export function ScopePickers({ vm, maxTimeRangeDays }: { vm: WorkbenchVM; maxTimeRangeDays: number }) {
  const { t } = useI18n();
  const timeRangeLabels = useTimeRangeLabels();
  const { scopeEditor, candidates } = vm;
  // The editor's handlers are arrow functions held in fields, so they keep their editor when taken
  // out of it or passed on as props.
  const { picker, close } = scopeEditor;
  // With participants in this scope, the chat dialog is limited to groups. The document dialog
  // needs canChooseDocuments as well as the matching picker.
  const { scope } = vm.controller.model;
  return (
    <>
      <ChatSelectorModal
        visible={picker === 'chat'}
        selected={scopeChannelsToCandidates(scope.selectedChannels)}
        maxSelect={MAX_SCOPE_CHATS}
        groupOnly={scope.participants.length > 0}
        onConfirm={scopeEditor.chooseChats}
        onCancel={close}
      />
      <DocumentSelectorModal
        visible={picker === 'document' && vm.canChooseDocuments}
        selected={scope.documents.map(({ documentId, title }) => ({ docId: documentId, title }))}
        onConfirm={scopeEditor.chooseDocuments}
        onCancel={close}
      />
      <ChatSelectorModal
        mode="members"
        visible={picker === 'participant'}
        selectedMembers={scope.participants.map(({ userId, userName }) => ({ uid: userId, name: userName || userId }))}
        memberCandidates={candidates.people.members}
        memberRoles={candidates.people.roles}
        memberLoading={candidates.status === 'loading'}
        memberLoadError={candidates.status === 'failed'}
        onRetryMembers={candidates.load}
        onConfirmMembers={scopeEditor.chooseParticipants}
        onCancel={close}
      />
      <VZModal
        visible={picker === 'time_range'}
        title={t('summary.workbench.selector.timeRangeTitle')}
        onCancel={close}
      >
        <TimeRangeSelector
          value={scope.timeRange}
          labels={timeRangeLabels}
          maxDays={maxTimeRangeDays}
          disabled={vm.isBusy}
          onChange={scopeEditor.chooseTimeRange}
        />
      </VZModal>
      <SummaryReferencePicker
        visible={picker === 'reference'}
        onSelect={scopeEditor.chooseReference}
        onCancel={close}
      />
    </>
  );
}

/**
 * A hook, because the texts come from useI18n, so it must be called unconditionally while a
 * component renders.
 */
function useTimeRangeLabels(): TimeRangeSelectorLabels {
  const { t, format } = useI18n();
  return {
    last7Days: t('summary.timeRange.last7d'),
    last15Days: t('summary.timeRange.last15d'),
    last30Days: t('summary.timeRange.lastMonth'),
    custom: t('summary.workbench.selector.customTimeRange'),
    customRangeAriaLabel: t('summary.workbench.selector.customTimeRange'),
    clear: t('summary.workbench.selector.clearTimeRange'),
    startPlaceholder: t('summary.timeRange.startPlaceholder'),
    endPlaceholder: t('summary.timeRange.endPlaceholder'),
    invalidOrder: t('summary.timeRange.validationEndAfterStart'),
    // The limit is a parameter and not read from the props, so the message names the number that
    // the selector passes: a call with 31 puts 31 into the text.
    maxDaysExceeded: (maxDays) => t('summary.timeRange.validationMaxDays', { values: { maxDays } }),
    longRangeWarning: t('summary.workbench.selector.longTimeRangeWarning'),
    // Joins both ends in the user's date format, for example 2/24/2026 – 3/2/2026.
    formatCustomRange: (first, last) => `${format.date(first)} – ${format.date(last)}`,
  };
}
