/*
 * Shows the stored secrets as cards, with buttons to add, edit, copy the name and delete, and
 * opens the edit dialog over them. SecretsVM owns the list, the failure flag and the open editor;
 * the components here render these and call back into it. A saved dialog makes the list load again
 * through onListChanged. Much of the care goes into focus, which has to survive both the opening
 * of the dialog and the replacement of the list.
 */
import { Copy, KeyRound, Pencil, Plus, RefreshCw, Trash2 } from 'lucide-react';
import { type MouseEvent, useEffect, useRef } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tag } from '@/framework/controls/Tag';
import { VZButton, type VZButtonProps } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SettingsPageFrame } from '../SettingsSection';
import { SecretEditModal } from './SecretEditModal';
import { SecretsVM } from './SecretsVM';
import { formatRelativeFromNow, type SecretListItem } from './secretRules';
import './secrets.css';

interface SecretsSettingsPanelProps {
  /** Opens with the form for a new secret. All three are read once. */
  initialCreate?: boolean;
  prefillName?: string;
  prefillValue?: string;
}

export function SecretsSettingsPanel({ initialCreate, ...prefill }: SecretsSettingsPanelProps) {
  const { t } = useI18n();
  // Without initialCreate the prefilled values are ignored. With it, prefill is an object even
  // when both values are missing, and that is enough to open the form.
  const vm = useViewModel(() => new SecretsVM(initialCreate ? prefill : undefined));
  const addButton = useRef<HTMLButtonElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list may lack the button that had the focus
  useEffect(() => {
    // The browser falls back to the body when the focused element is removed, as happens to the
    // button of a deleted card. Focus that still rests on an element is left alone.
    if (document.activeElement === document.body) addButton.current?.focus();
  }, [vm.secrets]);

  // While the list is unread the dialog gets an empty one, so duplicates are found only once it
  // has arrived.
  return (
    <SettingsPageFrame
      title={
        <>
          <KeyRound size={20} />
          {t('base.secrets.title')}
        </>
      }
      description={t('base.secrets.subtitle')}
      action={
        <AddButton ref={addButton} vm={vm} variant="primary" icon={<Plus />}>
          {t('base.secrets.addButton')}
        </AddButton>
      }
    >
      <div className="vz-secrets">
        <Secrets vm={vm} />
      </div>
      {vm.editor && (
        <SecretEditModal
          {...vm.editor}
          existing={vm.secrets ?? []}
          onListChanged={() => void vm.load()}
          onClose={() => vm.showEditor(undefined)}
        />
      )}
    </SettingsPageFrame>
  );
}

/** It acts on the press already. The focus is set by hand, since the press would take it back from the form. */
function AddButton({ vm, ...button }: VZButtonProps & { vm: SecretsVM }) {
  // Serves both mouse down and click. A mouse press opens the form on mouse down, and the click
  // that follows finds vm.editor set and returns. The keyboard sends only a click, which is why
  // that handler is needed too.
  function add(event: MouseEvent<HTMLElement>) {
    if (event.button !== 0 || vm.editor) return;
    event.currentTarget.focus();
    // An empty object opens an empty form; undefined would mean that no form is open.
    vm.showEditor({});
  }
  return <VZButton keepFocus onMouseDown={add} onClick={add} {...button} />;
}

function Secrets({ vm }: { vm: SecretsVM }) {
  const { t } = useI18n();
  // The order matters: a failed load also leaves the list undefined, so the failure must be tested
  // before the skeleton. Undefined without a failure means still loading, and an empty array means
  // that there are no secrets. A retry clears the flag and so brings the skeleton back.
  if (vm.hasFailed) {
    const retry = <VZButton onClick={() => void vm.load()}>{t('base.secrets.retry')}</VZButton>;
    return <EmptyState error title={t('base.secrets.error.loadFailed')} action={retry} />;
  }
  if (!vm.secrets) return <Skeleton label={t('base.common.loading')} rows={2} face={0} />;
  if (vm.secrets.length === 0) {
    const add = <AddButton vm={vm}>{t('base.secrets.empty.action')}</AddButton>;
    return <EmptyState icon={<KeyRound />} title={null} description={t('base.secrets.empty')} action={add} />;
  }
  return vm.secrets.map((secret) => <SecretCard key={secret.secret_id} vm={vm} secret={secret} />);
}

function SecretCard({ vm, secret }: { vm: SecretsVM; secret: SecretListItem }) {
  const { t, format } = useI18n();
  // Shared by the edit and the update-key buttons, since the one form changes name, kind and key.
  const edit = () => vm.showEditor({ secret });
  const created = t('base.secrets.meta.created', { values: { time: format.date(secret.created_at) } });
  // An empty time marks a secret that was never used. The last use is worded relative to now,
  // while the creation is given as a date.
  const used = secret.last_used_at
    ? t('base.secrets.meta.lastUsed', { values: { time: formatRelativeFromNow(secret.last_used_at, format) } })
    : t('base.secrets.meta.neverUsed');

  return (
    <article className="vz-secret" aria-label={secret.display_name}>
      <div className="vz-secret__text">
        <div className="vz-secret__line">
          <CutText className="vz-secret__name">{secret.display_name}</CutText>
          <Tag tone={secret.kind === 'llm' ? 'info' : undefined}>{t(`base.secrets.kind.${secret.kind}`)}</Tag>
        </div>
        <div className="vz-secret__line">
          <code>{secret.masked}</code>
          <VZButton variant="ghost" size="sm" icon={<Copy />} onClick={() => void vm.copyName(secret)}>
            {t('base.secrets.action.copyName')}
          </VZButton>
        </div>
        <p className="vz-settings__description">{`${created} · ${used}`}</p>
      </div>
      <IconButton icon={<Pencil />} label={t('base.secrets.action.edit')} onClick={edit} />
      <IconButton icon={<RefreshCw />} label={t('base.secrets.action.updateKey')} onClick={edit} />
      <IconButton
        danger
        icon={<Trash2 />}
        label={t('base.secrets.action.delete')}
        onClick={() => vm.confirmDelete(secret)}
      />
    </article>
  );
}
