/*
 * Draws the dialog in which a draft gets its title before it is saved. It holds no state: the view
 * model's saveTitle is the text in the field and the switch at once, since undefined hides the
 * dialog while an empty string leaves it open with an empty field. Enter and the confirm button
 * call the same save.
 */
import { X } from 'lucide-react';
import { Field } from '@/framework/controls/Field';
import { IconButton } from '@/framework/controls/IconButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { MAX_TITLE_LENGTH, type WorkbenchVM } from './WorkbenchVM';

export function SavePreviewDialog({ vm }: { vm: WorkbenchVM }) {
  const { t } = useI18n();
  // Taken from the controller, so the title can't be typed over for as long as the save runs.
  const isSaving = vm.controller.activity === 'saving';
  return (
    <VZModal
      visible={vm.saveTitle !== undefined}
      title={t('summary.create.saveDialogTitle')}
      onCancel={vm.closeSaveDialog}
      footerConfig={{
        onOk: vm.save,
        okText: t('summary.common.confirm'),
        cancelText: t('summary.common.cancel'),
        isOkLoading: isSaving,
      }}
    >
      <Field label={t('summary.create.titlePlaceholder')} error={vm.notice}>
        <VZInput
          autoFocus
          maxLength={MAX_TITLE_LENGTH}
          value={vm.saveTitle ?? ''}
          readOnly={isSaving}
          suffix={
            vm.saveTitle && (
              <IconButton
                size="sm"
                icon={<X />}
                label={t('base.channelSearch.filter.clear')}
                onClick={() => vm.changeSaveTitle('')}
              />
            )
          }
          onChange={vm.changeSaveTitle}
          onEnterPress={vm.save}
        />
      </Field>
    </VZModal>
  );
}
