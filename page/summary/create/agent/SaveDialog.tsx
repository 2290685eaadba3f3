/*
 * Asks for the title under which a chat's summary is saved. It holds no state of its own:
 * `saveTitle` in the view model is both the text of the field and the switch of the dialog, so
 * undefined closes it while an empty string keeps it open. The confirm button and the Enter key
 * both run `vm.save`.
 */
import { X } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import type { AgentChatVM } from './AgentChatVM';

const MAX_TITLE_LENGTH = 100;

export function SaveDialog({ vm }: { vm: AgentChatVM }) {
  const { t } = useI18n();
  const { saveTitle = '', isSaving } = vm;
  // For an empty title this is the empty string itself, so the field gets no clear button.
  const clear = saveTitle && (
    <IconButton
      size="sm"
      icon={<X />}
      label={t('base.channelSearch.filter.clear')}
      onClick={() => vm.changeSaveTitle('')}
    />
  );
  return (
    <VZModal
      visible={vm.saveTitle !== undefined}
      title={t('summary.create.saveDialogTitle')}
      onCancel={() => vm.changeSaveTitle(undefined)}
      footerConfig={{
        onOk: vm.save,
        okText: t('summary.common.confirm'),
        cancelText: t('summary.common.cancel'),
        isOkLoading: isSaving,
      }}
    >
      <VZInput
        autoFocus
        aria-label={t('summary.create.titlePlaceholder')}
        placeholder={t('summary.create.titlePlaceholder')}
        maxLength={MAX_TITLE_LENGTH}
        value={saveTitle}
        readOnly={isSaving}
        suffix={clear}
        onChange={vm.changeSaveTitle}
        onEnterPress={vm.save}
      />
    </VZModal>
  );
}
