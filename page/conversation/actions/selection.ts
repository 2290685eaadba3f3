/*
 * Turns a conversation's mode for ticking messages on and off, and forwards or deletes what is
 * ticked. The mode and the ticks live on the view model, so nothing is remembered here between
 * calls. Forwarding and deleting both stop with a complaint when nothing is ticked. The forward
 * picker gets the end of the mode as its `onDone`, while a deletion ends it only after the awaited
 * call has succeeded.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { t } from '@/framework/text/i18n';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { getEffectiveContent } from '@/messages/cards/forwarding';
import { mergeforwardKit } from '@/messages/forward/mergeforwardKit';
import { forwardByPicker } from './forward';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'vz:exit-multiple-mode': undefined;
  }
}

/** Begun from a message's menu, it begins with that message ticked. */
export function beginSelection(vm: ConversationVM): void {
  vm.editOn = true;
  if (vm.selectMessage) vm.checkedMessage(vm.selectMessage, true);
}

export function endSelection(vm: ConversationVM): void {
  vm.editOn = false;
  vm.unCheckAllMessages();
}

export function forwardChecked(vm: ConversationVM, mode: 'individual' | 'merge'): void {
  if (!requireChecked(vm)) return;
  const checked = vm.getCheckedMessages();
  forwardByPicker({
    from: vm.channel,
    // The ticks are read once, but each message is looked up by its ID again whenever the picker
    // asks, so the loaded state counts; one that is not found is taken as it was ticked.
    messages: () => checked.map((message) => vm.findMessageWithMessageID(message.messageID) ?? message),
    contentOf: (messages) =>
      mode === 'merge'
        ? vm.buildMergeforwardContent(messages, mergeforwardKit)
        : messages.map(({ message }) => getEffectiveContent(message)),
    track: (sent, targets) =>
      Zoz.shared.track('message_multiselect_forwarded', { mode, count: sent.length, ...targets }),
    onDone: () => endSelection(vm),
  });
}

export function deleteChecked(vm: ConversationVM): void {
  if (!requireChecked(vm)) return;
  vzConfirm({
    title: t('base.conversation.deleteConfirm.title'),
    content: t('base.conversation.deleteConfirm.content'),
    okText: t('base.conversation.deleteConfirm.confirm'),
    cancelText: t('base.common.cancel'),
    okType: 'danger',
    async onOk() {
      const complain = beginDeed('base.conversation.deleteConfirm.failed');
      try {
        await vm.deleteMessages(vm.getCheckedMessages().map(({ message }) => message));
      } catch (failure) {
        complain();
        // Thrown on so that `vzConfirm` sees the failure too. `endSelection` is skipped, and the
        // ticks stay for another try.
        throw failure;
      }
      endSelection(vm);
    },
  });
}

function requireChecked(vm: ConversationVM): boolean {
  const hasAny = vm.getCheckedMessages().length > 0;
  const complain = beginDeed('base.conversation.selection.selectMessageFirst');
  if (!hasAny) complain();
  return hasAny;
}
