/*
 * Shows a bot's description as plain text and, for the bot's creator, swaps it for an editor on
 * request. Whether the editor is open depends solely on the view model holding a draft, so
 * opening, cancelling and a successful save all work by setting or clearing that draft. Typed and
 * dictated text goes to the view model, which cuts it to length and hands it back as the next
 * `draft`.
 */
import { Pencil } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { ProfileSection } from '@/contacts/profile/ProfileRow';
import { classNames } from '@/framework/controls/classNames';
import { onEscape, useFocusAfterEditing } from '@/framework/controls/inlineEditing';
import { VZButton } from '@/framework/controls/VZButton';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useKeptWork } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';
import { type BotDetailVM, MAX_DESCRIPTION_LENGTH } from './BotDetailVM';
import { type BotProfile, stripBotDetailDisplayName } from './botProfile';

export function BotDescription({ vm, profile }: { vm: BotDetailVM; profile: BotProfile }) {
  const { t } = useI18n();
  // The editor starts from this stripped text too, so "**Fast** helper" is edited, and then saved,
  // as "Fast helper".
  const description = stripBotDetailDisplayName(profile.description);
  const draft = vm.state.descriptionDraft;
  // An empty string is a draft as well. A test for truthiness would close the editor as soon as
  // the user cleared the text.
  const editing = draft !== undefined;
  const editButton = useFocusAfterEditing(editing);

  return (
    <ProfileSection>
      <div className="vz-bot-detail__block">
        <div className="vz-bot-detail__head">
          <h3 className="vz-bot-detail__label">{t('base.botDetail.description')}</h3>
          {vm.isOwner && !editing && (
            <VZButton
              ref={editButton}
              variant="ghost"
              size="sm"
              icon={<Pencil />}
              aria-label={t('base.botDetail.editDescription')}
              onClick={() => vm.setDescriptionDraft(vm.keptDescription.take() ?? description)}
            >
              {t('base.botDetail.edit')}
            </VZButton>
          )}
        </div>
        {editing ? (
          <Editor vm={vm} stored={description} draft={draft} />
        ) : (
          <p className={classNames('vz-bot-detail__text', !description && 'vz-bot-detail__text--none')}>
            {description || t('base.botDetail.noDescription')}
          </p>
        )}
      </div>
    </ProfileSection>
  );
}

function Editor({ vm, stored, draft }: { vm: BotDetailVM; stored: string; draft: string }) {
  const { t } = useI18n();
  const area = useRef<HTMLTextAreaElement>(null);
  const saving = vm.state.savingDescription;
  const leave = useKeptWork(vm.keptDescription, draft, stored);
  // Escape gets here even while the Cancel button is disabled, so `saving` is checked again.
  // Closing during a save would throw away the draft that a failed save leaves for another try.
  const cancel = () => !saving && leave(() => vm.setDescriptionDraft(undefined));

  // At the start, and after a failed save, whose button has lost the focus.
  useEffect(() => {
    if (saving) return;
    area.current?.focus();
    // The browser clamps both ends to the length of the text, so the caret lands behind the last
    // character with nothing selected: in a draft of 12 characters, 200 becomes 12.
    area.current?.setSelectionRange(MAX_DESCRIPTION_LENGTH, MAX_DESCRIPTION_LENGTH);
  }, [saving]);

  return (
    <fieldset className="vz-bot-detail__editor" onKeyDown={onEscape(cancel)}>
      <VZTextArea
        ref={area}
        value={draft}
        minRows={3}
        maxLength={MAX_DESCRIPTION_LENGTH}
        readOnly={saving}
        aria-label={t('base.botDetail.description')}
        placeholder={t('base.botDetail.descriptionPlaceholder')}
        suffix={<VoiceInputButton inputRef={area} size="sm" showModeMenu onTranscribed={vm.addDictation} />}
        onChange={vm.setDescriptionDraft}
      />
      <div className="vz-bot-detail__buttons">
        <VZButton disabled={saving} onClick={cancel}>
          {t('base.common.cancel')}
        </VZButton>
        <VZButton variant="primary" loading={saving} onClick={vm.saveDescription}>
          {t('base.botDetail.save')}
        </VZButton>
      </div>
    </fieldset>
  );
}
