/*
 * Lists the hosts the user has trusted, each with a button to remove it. The list is read when the
 * view model mounts, and a removal is answered with the list that remains, which replaces the one
 * shown. No row is taken away before the shell has replied.
 */
import { ShieldCheck } from 'lucide-react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { EnvironmentProps } from '../environment';
import { SettingsPageFrame, SettingsRow, SettingsSection } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import { ShellSettingVM } from './ShellSettingVM';
import { trustedDomainsAdapter } from './shellAdapters';

export function TrustedDomainsSettingsPage({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  return (
    <SettingsPageFrame title={text('page.trustedDomains.title')} description={text('page.trustedDomains.description')}>
      <SettingsSection title={text('section.trustedDomains')}>
        <Hosts environment={environment} />
      </SettingsSection>
    </SettingsPageFrame>
  );
}

function Hosts({ environment }: EnvironmentProps) {
  const { t } = useI18n();
  const text = useSettingsT();
  // Unlike the other desktop pages, this one names a message for a failed read.
  const vm = useViewModel(
    () => new ShellSettingVM(environment, trustedDomainsAdapter.get, 'trustedDomains.loadFailed'),
  );
  // Holds only before the first answer. During a removal the rows stay and their buttons are
  // marked aria-disabled.
  if (vm.isLoading) return <Skeleton label={t('base.common.loading')} rows={2} face={0} />;
  // Covers an undefined value as well as an empty list.
  if (!vm.value?.length) {
    const reason = text(vm.hasShell ? 'trustedDomains.empty' : 'trustedDomains.unavailable');
    return <EmptyState icon={<ShieldCheck />} title={null} description={reason} />;
  }

  // The host serves as the key, so the list must not hold the same one twice.
  return vm.value.map((host) => (
    <SettingsRow key={host} title={host} description={text('trustedDomains.hostDescription')}>
      <VZButton
        aria-description={host}
        aria-disabled={vm.isBusy}
        onClick={() => vm.change((ipc) => trustedDomainsAdapter.remove(ipc, host), 'trustedDomains.removeFailed')}
      >
        {text('action.remove')}
      </VZButton>
    </SettingsRow>
  ));
}
