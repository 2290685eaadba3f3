/*
 * Draws the remaining sections of the profile: the remark, the creator with the bot's commands,
 * and the creator's ways to the settings and the agent. The sections keep no state of their own:
 * edits go out as calls to the view model and come back as new props. `OwnerEntries` doesn't check
 * who is looking, so its caller has to.
 */
import { ChevronRight } from 'lucide-react';
import type { Ref } from 'react';
import { ProfileRemarkRow, ProfileRow, ProfileSection } from '@/contacts/profile/ProfileRow';
import { Tooltip } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import type { BotDetailVM } from './BotDetailVM';
import { type BotProfile, stripBotDetailDisplayName } from './botProfile';

export function Remark({ vm, profile }: { vm: BotDetailVM; profile: BotProfile }) {
  const { t } = useI18n();
  // Whether the row is being edited is told by the draft being defined, not by its text, so a
  // cleared field stays open. The empty string passed for a missing draft is only a filler.
  const { remarkDraft, savingRemark = false } = vm.state;
  // Also decides about the nickname row. With a remark, the header shows that instead of the bot's
  // name, so the name gets a row here; a remark of nothing but "**" strips to empty and brings
  // none.
  const remark = stripBotDetailDisplayName(profile.remark);
  return (
    <ProfileSection>
      <ProfileRemarkRow
        texts={{
          label: t('base.botDetail.remark'),
          empty: t('base.botDetail.noRemark'),
          edit: t('base.botDetail.editRemark'),
          placeholder: t('base.botDetail.remarkPlaceholder'),
          save: t('base.botDetail.save'),
        }}
        remark={remark}
        editing={remarkDraft !== undefined}
        draft={remarkDraft ?? ''}
        kept={vm.keptRemark}
        saving={savingRemark}
        onEdit={() => vm.setRemarkDraft(vm.keptRemark.take() ?? remark)}
        onDraft={vm.setRemarkDraft}
        onCancel={() => vm.setRemarkDraft(undefined)}
        onSave={vm.saveRemark}
      />
      {remark && (
        <ProfileRow label={t('base.botDetail.nickname')}>{stripBotDetailDisplayName(profile.name)}</ProfileRow>
      )}
    </ProfileSection>
  );
}

export function CreatorAndCommands({ profile: { creatorName, commands } }: { profile: BotProfile }) {
  const { t } = useI18n();
  // Without this, a bot with neither would get an empty section. Either one alone is enough:
  // commands without a creator still show, just without the creator's row.
  if (!creatorName && commands.length === 0) return null;
  return (
    <ProfileSection>
      {creatorName && <ProfileRow label={t('base.botDetail.creator')}>{creatorName}</ProfileRow>}
      {commands.length > 0 && (
        <section className="vz-bot-detail__block" aria-label={t('base.botDetail.commands')}>
          <h3 className="vz-bot-detail__label">{t('base.botDetail.commands')}</h3>
          <ul className="vz-bot-detail__commands">
            {commands.map(({ command, description }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a bot may list a command twice, and the list never changes
              <li key={index}>
                <code>{command}</code> <span>{description}</span>
              </li>
            ))}
          </ul>
        </section>
      )}
    </ProfileSection>
  );
}

/**
 * `manageEntry` sits on the settings button so that the dialog can focus it again when the
 * settings close.
 */
export function OwnerEntries({ vm, manageEntry }: { vm: BotDetailVM; manageEntry: Ref<HTMLButtonElement> }) {
  const { t } = useI18n();
  // Has three cases: undefined leaves the agent's row out, false shows it with a help tooltip and
  // ignores presses, and true lets it open the agent's dialog.
  const { reported } = vm.state;
  return (
    <ProfileSection>
      <button
        ref={manageEntry}
        type="button"
        className="vz-press-row vz-bot-detail__entry"
        onClick={() => vm.showDialog('manage')}
      >
        {t('base.botManage.title')}
        <ChevronRight size={16} />
      </button>
      {reported !== undefined && (
        <Tooltip content={!reported && t('base.botDetail.reportHelp')}>
          {/* Not `disabled`, so that the keyboard reaches the tooltip too. */}
          <button
            type="button"
            className="vz-press-row vz-bot-detail__entry"
            aria-disabled={!reported}
            onClick={() => reported && vm.showDialog('agent')}
          >
            <span aria-hidden>🦞</span>
            {t('base.botDetail.viewClawInfo')}
            {reported && <ChevronRight size={16} />}
          </button>
        </Tooltip>
      )}
    </ProfileSection>
  );
}
