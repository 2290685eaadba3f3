/*
 * Draws the footer either as a single button or, once an application is being written, as a
 * message field with a Send button. The draft lives in the view model, and both the Enter key and
 * the Send button submit it there. Escape drops it, except while it is being sent.
 */
import { useContext } from 'react';
import { ProfileDetailFooter } from '@/contacts/profile/ProfileDetailShell';
import { Field } from '@/framework/controls/Field';
import { onEscape, useFocusAfterEditing } from '@/framework/controls/inlineEditing';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useKeptWork } from '@/framework/leaving/kept/useKeptText';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import type { BotDetailVM } from './BotDetailVM';

/** The next step with this bot: the chat for a friend, else the application. */
export function BotFooter({ vm, onChat }: { vm: BotDetailVM; onChat(): void }) {
  const { t } = useI18n();
  const { profile, applyDraft, applying } = vm.state;
  // Friendship wins over a draft: if the bot accepts while the user is still writing, the field
  // gives way to the chat button, although the draft remains in the state.
  const isWriting = !profile?.isFriend && applyDraft !== undefined;
  const button = useFocusAfterEditing(isWriting);
  const place = useContext(PlaceContext);
  // Gets undefined whenever the field isn't shown, even if a draft is left over in the state.
  useKeptWork(vm.keptGreeting, isWriting ? applyDraft : undefined, vm.greeting);

  const action = isWriting ? (
    <>
      <Field label={t('base.botDetail.apply.messageLabel')}>
        <VZInput
          autoFocus
          value={applyDraft}
          readOnly={applying}
          placeholder={t('base.botDetail.apply.messagePlaceholder')}
          onChange={vm.setApplyDraft}
          onEnterPress={vm.submitApply}
          onKeyDown={onEscape(() => !applying && vm.setApplyDraft(undefined))}
        />
      </Field>
      <VZButton variant="primary" disabled={!applyDraft} loading={applying} onClick={vm.submitApply}>
        {t('base.botDetail.apply.send')}
      </VZButton>
    </>
  ) : (
    <VZButton ref={button} variant="primary" onClick={profile?.isFriend ? () => place.leave(onChat) : vm.startApply}>
      {t(profile?.isFriend ? 'base.botDetail.sendMessage' : 'base.botDetail.addFriend')}
    </VZButton>
  );
  return <ProfileDetailFooter action={action} />;
}
