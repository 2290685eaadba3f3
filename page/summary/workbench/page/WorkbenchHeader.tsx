/*
 * Draws the head of the workbench, with the control for the referenced summary and the button for
 * a new session. With a reference, the control shows its title and opens or closes it, beside a
 * button that removes it; without one, it offers to choose one. The header decides nothing itself
 * and passes clicks to the scope editor and the view model.
 */
import { BookOpen, SquarePen, X } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { PageHead } from '../../pages/PageHead';
import type { WorkbenchVM } from './WorkbenchVM';

export function WorkbenchHeader({ vm, referencePanelId }: { vm: WorkbenchVM; referencePanelId: string }) {
  const { t } = useI18n();
  const { reference, scopeEditor, controller, isBusy } = vm;
  const { task } = reference;
  const { model, activity, awaitsHistory } = controller;
  // Serves both forms of the control, as the editor toggles the panel if there is a task and shows
  // the picker if not. The form with a task is disabled only while loading, so it works during an
  // answer.
  const openReference = () => scopeEditor.open('reference');
  // No messages alone would not do: the list may also be empty because the history hasn't been
  // loaded, and that conversation isn't new.
  const isNew = !awaitsHistory && model.messages.length === 0;
  return (
    <PageHead
      title={t('summary.workbench.title')}
      lines={isNew && <CutText>{t('summary.workbench.subtitle')}</CutText>}
      actions={
        <>
          {task ? (
            <div className="vz-workbench__reference">
              <VZButton
                size="sm"
                icon={<BookOpen />}
                aria-expanded={reference.isOpen}
                aria-controls={reference.isOpen ? referencePanelId : undefined}
                aria-label={`${t('summary.workbench.context.reference')}: ${task.title}`}
                disabled={activity === 'loading'}
                onClick={openReference}
              >
                {task.title} ›
              </VZButton>
              <IconButton
                size="sm"
                icon={<X />}
                label={t('summary.workbench.context.remove', { values: { label: task.title } })}
                disabled={isBusy}
                onClick={() => scopeEditor.remove('reference', String(task.task_id))}
              />
            </div>
          ) : (
            <VZButton
              size="sm"
              variant="ghost"
              icon={<BookOpen />}
              title={t('summary.workbench.context.reference')}
              disabled={isBusy || awaitsHistory}
              onClick={openReference}
            >
              {t('summary.workbench.context.reference')}
            </VZButton>
          )}
          <VZButton
            size="sm"
            icon={<SquarePen />}
            title={t('summary.workbench.actions.newSession')}
            data-testid="summary-agent-new-session-btn"
            disabled={isBusy}
            onClick={vm.startNewSession}
          >
            {t('summary.workbench.actions.newSession')}
          </VZButton>
        </>
      }
    />
  );
}
