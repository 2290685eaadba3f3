/*
 * Edits who may see an expert or a squad, and offers to publish it where that is needed. The view
 * model holds the choice, works out which buttons make sense and sends the requests. Its outcome
 * goes to the surrounding page through tellOutcome, while a failure is shown inside the dialog.
 * Changing the content is left to a callback.
 */
import { Bot, UserRound, UsersRound } from 'lucide-react';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { type SaveHost, tellOutcome } from '../../parts/saveOutcome';
import { VisibilityField } from '../../parts/VisibilityField';
import { type EditableExpert, ExpertEditVM } from './ExpertEditVM';
import './expertDialogs.css';

/**
 * Everything inherited from SaveHost is collected into "host" and passed on whole to tellOutcome.
 */
interface ExpertEditModalProps extends SaveHost {
  item: EditableExpert;
  /** The content is changed by the user's agent. */
  onEditContent(): void;
}

/** Who sees an expert or a squad. Mount it for one opening. */
export function ExpertEditModal({ item, onEditContent, ...host }: ExpertEditModalProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ExpertEditVM(item));
  // needsPublishing follows the current choice, so the publish button can come and go while the
  // dialog is open: a published private expert has none until "space" is picked.
  const { isSaving, needsPublishing } = vm;
  const isSquad = item.kind === 'squad';
  const TypeIcon = isSquad ? UsersRound : UserRound;
  // Does nothing during a save, for the cancel button and the modal alike.
  const close = () => !isSaving && host.onClose();

  // A failed request doesn't reject here. The view model catches it, puts the reason into its
  // error and answers an outcome without a notice, which may still say that the visibility was
  // stored.
  const save = async (publishes: boolean) => tellOutcome(await vm.save(publishes), host);

  // Saving needs a change, but publishing doesn't, as a draft may be published just as it is. Both
  // buttons are locked during a save, and vm.saving tells which one spins. Where the visibility
  // can't be chosen, a note takes the place of the field, and saving stays locked because nothing
  // can count as changed.
  return (
    <VZModal
      visible
      width={520}
      title={t('skillMarket.form.editTitle', { values: { name: item.name } })}
      className="vz-expert-dialog"
      onCancel={close}
      footer={
        <>
          <VZButton disabled={isSaving} onClick={close}>
            {t('skillMarket.common.cancel')}
          </VZButton>
          <VZButton loading={vm.saving === 'save'} disabled={!vm.isChanged || isSaving} onClick={() => save(false)}>
            {t(needsPublishing ? 'skillMarket.plugin.actionSaveDraft' : 'skillMarket.common.save')}
          </VZButton>
          {needsPublishing && (
            <VZButton
              variant="primary"
              loading={vm.saving === 'publish'}
              disabled={isSaving}
              onClick={() => save(true)}
            >
              {t('skillMarket.plugin.actionPublish')}
            </VZButton>
          )}
        </>
      }
    >
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
      <div className="vz-expert-dialog__identity">
        <TypeIcon size={16} aria-hidden />
        {t(isSquad ? 'mcp.expert.typeSquad' : 'mcp.expert.typeAgent')}
        <b className="vz-expert-dialog__name" title={item.name}>
          {item.name}
        </b>
        <VZButton icon={<Bot />} disabled={isSaving} onClick={onEditContent}>
          {t(isSquad ? 'mcp.expert.botUpdateTitle' : 'mcp.expert.botUpdateTitleAgent')}
        </VZButton>
      </div>
      <h3 className="vz-expert-dialog__title">{t('skillMarket.plugin.columnVisibility')}</h3>
      {vm.visibility ? (
        <VisibilityField value={vm.visibility} disabled={isSaving} onChange={vm.setVisibility} />
      ) : (
        <p className="vz-expert-dialog__note">{t('skillMarket.plugin.visibilitySystem')}</p>
      )}
      {vm.unlists && <Notice tone="info">{t('skillMarket.plugin.visibilityChangeUnlists')}</Notice>}
    </VZModal>
  );
}
