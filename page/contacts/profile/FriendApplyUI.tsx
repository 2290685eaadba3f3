/*
 * Pushes a page with one text field onto the profile's route and sends the text as a friend
 * request. The text that counts is the closure variable `message`: `Greeting` reports into it on
 * mount and after each change, and `send` reads it when the finish button is pressed. The same
 * report turns that button off while the text is empty.
 */
import { useEffect, useEffectEvent } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { Field } from '@/framework/controls/Field';
import { InputEdit } from '@/framework/controls/InputEdit';
import { toast } from '@/framework/controls/toast';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { t } from '@/framework/text/i18n';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import type { UserInfoVM } from './UserInfoVM';

/** Pushes the page on which a friend request gets its message. After a failure it stays, with what was typed. */
export function pushFriendApply(route: RouteContext, vm: UserInfoVM, onSent: () => void): void {
  const { isBot, greeting } = vm;
  // Holds until `Greeting` mounts and reports its own text, which may be a kept draft instead of
  // the proposal.
  let message = greeting;

  function onChange(text: string) {
    message = text;
    route.disable(text === '');
  }

  async function send() {
    route.loading(true);
    const complain = beginDeed('base.userInfo.applyFailed');
    try {
      await vm.applyFriend(message);
      if (isBot) toast.success(t('base.userInfo.friendApplySent'));
      // A profile that has closed meanwhile may have made way for another.
      if (vm.mounted) onSent();
    } catch (error) {
      complain(error);
    }
    // Reached after success and failure alike, since the catch doesn't rethrow; otherwise a failed
    // request would leave the page loading.
    route.loading(false);
  }

  route.push(
    <Field className="vz-user-info__apply" label={t('base.friendApply.sendRequest')}>
      <Greeting uid={vm.channel.channelID} proposal={greeting} onChange={onChange} />
    </Field>,
    {
      title: t(isBot ? 'base.userInfo.applyAddFriendBot' : 'base.userInfo.applyAddFriend'),
      showFinishButton: true,
      onFinishContext: (done) => done.disable(false),
      onFinish: () => void send(),
    },
  );
}

function Greeting({ uid, proposal, onChange }: { uid: string; proposal: string; onChange(text: string): void }) {
  // The uid in the key keeps the drafts for different people apart.
  const [text, setText] = useKeptText(`friend-request:${uid}`, proposal);
  const tell = useEffectEvent(onChange);
  // Also runs on mount, so a restored draft reaches `message` before anything is typed.
  useEffect(() => tell(text), [text]);
  return <InputEdit autoFocus allowWrap defaultValue={text} onChange={setText} />;
}
