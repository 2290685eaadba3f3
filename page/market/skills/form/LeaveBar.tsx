import { useI18n } from '@/framework/text/I18nProvider';
import type { CreateSkillVM } from './CreateSkillVM';
import type { EditSkillVM } from './EditSkillVM';
import { InlineConfirmBar } from './InlineConfirmBar';

interface LeaveBarProps {
  vm: CreateSkillVM | EditSkillVM;
  /** A package is on its way. Otherwise what was typed can be saved first. */
  isBusy: boolean;
  saveLabel: string;
  onSave(): void;
  onLeave(): void;
}

/** Asks before a form closes that holds something new. */
export function LeaveBar({ vm, isBusy, saveLabel, onSave, onLeave }: LeaveBarProps) {
  const { t } = useI18n();
  const save = {
    label: saveLabel,
    variant: 'primary' as const,
    disabled: !vm.maySave,
    loading: vm.isSaving,
    onClick: onSave,
  };
  return (
    <InlineConfirmBar
      message={t(isBusy ? 'skillMarket.confirm.busyMessage' : 'skillMarket.confirm.unsavedMessage')}
      actions={[
        {
          label: t(isBusy ? 'skillMarket.confirm.keepUploading' : 'skillMarket.confirm.keepEditing'),
          onClick: vm.stay,
        },
        { label: t('skillMarket.confirm.leave'), variant: 'danger', onClick: onLeave },
        ...(isBusy ? [] : [save]),
      ]}
    />
  );
}
