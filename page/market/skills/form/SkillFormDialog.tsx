import type { ReactNode } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import type { CreateSkillVM } from './CreateSkillVM';
import type { EditSkillVM } from './EditSkillVM';
import type { SkillFormVM } from './SkillFormVM';
import './form.css';

interface SkillFormDialogProps {
  vm: SkillFormVM;
  title: string;
  /** Stand beside "Cancel". */
  buttons: ReactNode;
  /** Takes the place of all buttons while the user is asked whether to leave. */
  question: ReactNode;
  onClose(): void;
  children: ReactNode;
}

/** The dialog around each form of a skill. It closes only when nothing is lost, or when the user says so. */
export function SkillFormDialog({ vm, title, buttons, question, onClose, children }: SkillFormDialogProps) {
  const { t } = useI18n();
  useUnfinishedWork(vm);
  const requestClose = () => (vm.leaving ? vm.stay() : vm.leave() && onClose());
  return (
    <VZModal
      visible
      size="lg"
      title={title}
      className="vz-skill-form"
      footer={
        vm.leaving ? (
          question
        ) : (
          <>
            {/* The question had the focus, which comes back to where it was asked. */}
            <VZButton autoFocus={vm.hasStayed} disabled={vm.isSaving} onClick={requestClose}>
              {t('skillMarket.common.cancel')}
            </VZButton>
            {buttons}
          </>
        )
      }
      onCancel={requestClose}
    >
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
      {children}
    </VZModal>
  );
}

interface SaveButtonsProps {
  vm: CreateSkillVM | EditSkillVM;
  onSave(publishes: boolean): void;
}

/** What is listed already stays so when it is saved; anything else becomes a draft, or is published at once. */
export function SaveButtons({ vm, onSave }: SaveButtonsProps) {
  const { t } = useI18n();
  const { saving, offersPublication } = vm;
  return (
    <>
      <VZButton
        variant={offersPublication ? 'secondary' : 'primary'}
        loading={saving === 'save'}
        disabled={!vm.maySave}
        onClick={() => onSave(false)}
      >
        {t(offersPublication ? 'skillMarket.plugin.actionSaveDraft' : 'skillMarket.common.save')}
      </VZButton>
      {offersPublication && (
        <VZButton
          variant="primary"
          loading={saving === 'publish'}
          disabled={!vm.mayPublish}
          onClick={() => onSave(true)}
        >
          {t('skillMarket.plugin.actionPublish')}
        </VZButton>
      )}
    </>
  );
}
