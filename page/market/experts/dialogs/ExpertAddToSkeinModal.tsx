/*
 * Lets the user pick a workspace and one of its runtimes, and installs an expert or a squad there.
 * The view model loads both lists, preselects an entry in each and runs the installation; this
 * part only turns its state into fields, hints and buttons. The runtimes depend on the workspace,
 * so their field is locked until one is chosen. While an installation runs, both fields and the
 * ways to close are blocked.
 */
import { Field } from '@/framework/controls/Field';
import { Notice } from '@/framework/controls/Notice';
import { Select } from '@/framework/controls/Select';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { ExpertRef } from '../records';
import { isRuntimeReady, type SkeinRuntime } from '../skein';
import { InstallVM } from './InstallVM';
import './expertDialogs.css';

interface ExpertAddToSkeinModalProps {
  item: ExpertRef;
  onClose(): void;
}

/** Installs an expert or a squad into a workspace of Skein. Mount it for one opening. */
export function ExpertAddToSkeinModal({ item, onClose }: ExpertAddToSkeinModalProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new InstallVM(item));
  const { isInstalling } = vm;
  // Cancel button and modal share this, so neither can close the dialog in the middle of an
  // installation.
  const close = () => !isInstalling && onClose();
  // One button serves both lists, since the view model works out which of them has to be read
  // again.
  const retry = (
    <VZButton size="sm" onClick={vm.retry}>
      {t('mcp.list.retry')}
    </VZButton>
  );
  // A runtime that isn't ready is still offered, but its label is a text with its status. The
  // spread passes all its fields as values for that text.
  const runtimeLabel = (runtime: SkeinRuntime) =>
    isRuntimeReady(runtime) ? runtime.name : t('mcp.expert.runtimeWithStatus', { values: { ...runtime } });

  // Each field says that nothing is there only when that is known: after an error both leave it
  // out, since the notice gives the reason, and the runtime field also waits for a workspace. The
  // confirm button closes the dialog only if install answers true, so a failure leaves the choices
  // as they were.
  return (
    <VZModal
      visible
      width={480}
      title={t('mcp.expert.addToSkeinTitle')}
      className="vz-expert-dialog"
      onCancel={close}
      footer={
        <>
          <VZButton disabled={isInstalling} onClick={close}>
            {t('mcp.expert.cancel')}
          </VZButton>
          <VZButton
            variant="primary"
            loading={isInstalling}
            disabled={!vm.mayInstall}
            onClick={async () => (await vm.install()) && onClose()}
          >
            {t(isInstalling ? 'mcp.expert.installing' : 'mcp.expert.confirmInstall')}
          </VZButton>
        </>
      }
    >
      <b className="vz-expert-dialog__name" title={item.name}>
        {item.name}
      </b>
      {vm.error && (
        <Notice tone="error" action={retry}>
          {vm.error}
        </Notice>
      )}
      <TargetField
        label={t('mcp.expert.selectWorkspace')}
        placeholder={t('mcp.expert.selectWorkspacePlaceholder')}
        none={vm.error ? undefined : t('mcp.expert.noWorkspaces')}
        options={vm.workspaces?.map(({ id, name }) => ({ value: id, label: name }))}
        value={vm.workspaceId}
        disabled={isInstalling}
        onChange={vm.chooseWorkspace}
      />
      <TargetField
        label={t('mcp.expert.selectRuntime')}
        placeholder={t('mcp.expert.selectRuntimePlaceholder')}
        none={vm.workspaceId && !vm.error ? t('mcp.expert.noRuntimes') : undefined}
        options={vm.runtimes?.map((runtime) => ({ value: runtime.id, label: runtimeLabel(runtime) }))}
        value={vm.runtimeId}
        disabled={isInstalling || !vm.workspaceId}
        onChange={vm.chooseRuntime}
      />
      <p className="vz-expert-dialog__note">
        {t(item.kind === 'squad' ? 'mcp.expert.secretPlaceholderNoteSquad' : 'mcp.expert.secretPlaceholderNote')}
      </p>
    </VZModal>
  );
}

/**
 * What differs between the two fields. Value and onChange go on to the select untouched.
 */
interface TargetFieldProps {
  label: string;
  placeholder: string;
  /** Says that there is nothing to choose from. */
  none?: string;
  /** Undefined while they load. */
  options: readonly { value: string; label: string }[] | undefined;
  value: string;
  disabled: boolean;
  onChange(value: string): void;
}

/**
 * Knows three states by its options: undefined is loading, an empty list is nothing to choose, and
 * anything else can be picked from. The first two lock the field.
 */
function TargetField({ label, placeholder, none, options, disabled, ...choice }: TargetFieldProps) {
  const { t } = useI18n();
  // While the options are undefined this is false, so loading isn't taken for an empty list.
  const isEmpty = options?.length === 0;
  // An empty list shows "none" if that was given and otherwise the placeholder, so [] after an
  // error reads like a field not yet filled in.
  const hint = options ? (isEmpty && none) || placeholder : t('mcp.expert.loading');
  // The hint is an option with the value '', the same that stands for no choice, so the select
  // shows it until something is chosen. Being hidden, it isn't offered as a choice in the list.
  return (
    <Field label={label}>
      <Select
        options={[{ value: '', label: hint, hidden: true }, ...(options ?? [])]}
        disabled={disabled || !options || isEmpty}
        {...choice}
      />
    </Field>
  );
}
