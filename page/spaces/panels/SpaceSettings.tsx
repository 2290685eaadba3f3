import { ChevronRight, Link, Users } from 'lucide-react';
import { useRef } from 'react';
import { Field } from '@/framework/controls/Field';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { VZViewQueueHeader } from '@/framework/viewQueue/VZViewQueueHeader';
import { isSpaceAdminOrOwner, isSpaceOwner } from '@/im/model/roles';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';
import { CopyField } from '../CopyField';
import { copyInvite, inviteLinkOf } from '../inviteSharing';
import { ActionListItem } from '../rows/ActionListItem';
import { MAX_SPACE_DESCRIPTION_LENGTH, MAX_SPACE_NAME_LENGTH } from '../spaceLimits';
import { type SpaceSettingsHost, SpaceSettingsVM } from './SpaceSettingsVM';
import './panels.css';

/** A space's name and description, its invitation, and the ways out of it. */
export function SpaceSettings(host: SpaceSettingsHost) {
  // Another space is another panel, or Save would write one space's texts into the other.
  return <SettingsPanel key={host.space.space_id} {...host} />;
}

function SettingsPanel(host: SpaceSettingsHost) {
  const { t } = useI18n();
  const latestHost = useLatest(host);
  const vm = useViewModel(() => new SpaceSettingsVM(latestHost));
  const isAdmin = isSpaceAdminOrOwner(host.space.role);

  return (
    <section className="vz-space-panel">
      <VZViewQueueHeader title={t('base.spaceSettings.title')} onBack={host.onClose} />
      <div className="vz-space-panel__body">
        <Profile vm={vm} editable={isAdmin} />
        {isAdmin && <Invitation vm={vm} />}
        <div className="vz-space-settings__section vz-space-settings__section--entry">
          <ActionListItem
            compact
            icon={<Users size={16} />}
            label={t('base.spaceSettings.memberManagement')}
            trailing={<ChevronRight size={16} />}
            onClick={host.onMembersClick}
          />
        </div>
        <div className="vz-space-settings__section vz-space-settings__section--parting">
          <VZButton className="vz-space-panel__warning" onClick={() => vm.handleLeave()}>
            {t('base.spaceSettings.leaveAction')}
          </VZButton>
          {isSpaceOwner(host.space.role) && (
            <VZButton className="vz-space-panel__danger" onClick={() => vm.handleDisband()}>
              {t('base.spaceSettings.disbandAction')}
            </VZButton>
          )}
        </div>
      </div>
    </section>
  );
}

function Profile({ vm, editable }: { vm: SpaceSettingsVM; editable: boolean }) {
  const { t } = useI18n();
  const area = useRef<HTMLTextAreaElement>(null);
  return (
    <div className="vz-space-settings__section">
      <Field label={t('base.spaceSettings.name')}>
        <VZInput
          maxLength={MAX_SPACE_NAME_LENGTH}
          disabled={!editable}
          value={vm.name}
          onChange={(text) => vm.setName(text)}
        />
      </Field>
      <Field label={t('base.spaceSettings.description')}>
        <VZTextArea
          ref={area}
          minRows={3}
          maxLength={MAX_SPACE_DESCRIPTION_LENGTH}
          disabled={!editable}
          value={vm.description}
          onChange={(text) => vm.setDescription(text)}
          suffix={
            editable && (
              <VoiceInputButton
                inputRef={area}
                showModeMenu
                onTranscribed={(text, target, range) => vm.handleVoiceTranscribed(text, target, range)}
              />
            )
          }
        />
      </Field>
      {editable && (
        <VZButton variant="primary" loading={vm.saving} onClick={() => void vm.handleSave()}>
          {t(vm.saving ? 'base.spaceSettings.saving' : 'base.spaceSettings.saveChanges')}
        </VZButton>
      )}
    </div>
  );
}

function Invitation({ vm }: { vm: SpaceSettingsVM }) {
  const { t } = useI18n();
  const code = vm.inviteCode;
  return (
    <div className="vz-space-settings__section">
      <h3>{t('base.spaceSettings.inviteMembers')}</h3>
      {code && (
        <Field label={t('base.spaceSettings.inviteCodeLabel')}>
          <CopyField
            autoFocus
            value={code}
            copyLabel={t('base.spaceSettings.copy')}
            onCopy={() => void copyInvite(code, 'base.spaceSettings.inviteCodeCopied')}
          />
        </Field>
      )}
      {code ? (
        <VZButton
          icon={<Link />}
          onClick={() => void copyInvite(inviteLinkOf(code), 'base.spaceSettings.inviteLinkCopied')}
        >
          {t('base.spaceSettings.copyInviteLink')}
        </VZButton>
      ) : (
        <VZButton icon={<Link />} loading={vm.inviteLoading} onClick={() => void vm.handleInvite()}>
          {t(vm.inviteLoading ? 'base.spaceSettings.generating' : 'base.spaceSettings.generateInviteLink')}
        </VZButton>
      )}
    </div>
  );
}
