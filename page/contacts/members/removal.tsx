// The two ways to remove members: many from a page of their own, or one from its row.

import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { t } from '@/framework/text/i18n';
import { memberName } from '@/im/channels/channelName';
import type { Channel, Subscriber } from '@/imClient/records';
import type { SettingsRoute } from '../channelSettings/routeData';
import { removeChannelSettingSubscribers } from '../operations/memberChanges';
import { type MemberChoice, pushChoicePage } from './choicePage';
import { MemberRemovalList } from './MemberRemovalList';
import type { MemberRemovalOptions } from './MemberRemovalVM';
import { isBotMember } from './memberFacts';

/**
 * Limits the names, not the number. With seven chosen, the question names five, adds "…" and still
 * gives the count of seven.
 */
const NAMES_IN_QUESTION = 5;

export function pushRemovalPage(route: SettingsRoute, options: Omit<MemberRemovalOptions, 'onSelectionChange'>): void {
  pushChoicePage(route, {
    title: 'base.subscribers.removeMemberTitle',
    hint: 'base.subscribers.removeSelectAtLeastOne',
    // Each change of the ticks goes through `onSelect` into `choice.selected`, from which the
    // choice page sets its Done button.
    draw: (onSelect) => <MemberRemovalList {...options} onSelectionChange={onSelect} />,
    onFinish: (choice) => askToRemoveChosen(options.channel, choice),
  });
}

function askToRemoveChosen(channel: Channel, choice: MemberChoice): void {
  // The count and names are fixed when the question is asked. The confirmation below reads
  // `choice.selected` again, so it may remove fewer than the question named.
  const count = choice.selected.length;
  const names = choice.selected.slice(0, NAMES_IN_QUESTION).map(memberName);
  if (count > NAMES_IN_QUESTION) names.push('…');
  const content = t('base.subscribers.confirmRemoveBatchContent', { values: { count, names: names.join(', ') } });
  ask(t('base.subscribers.removeMemberTitle'), content, async () => {
    // Whoever has left since the question is no longer selected, and would make the service refuse them all.
    if (choice.selected.length > 0) await choice.busyWith(remove(channel, choice.selected));
    // Reached after a successful removal, or at once if nobody is selected any more. A failure
    // skips it, so the page stays open with its ticks.
    choice.close();
  });
}

export function askToRemoveMember(channel: Channel, member: Subscriber): void {
  // One stem serves the title and the content, so both texts must exist for it: `confirmRemoveBot`
  // leads to `confirmRemoveBotTitle` and `confirmRemoveBotContent`.
  const question = isBotMember(member) ? 'confirmRemoveBot' : 'confirmRemove';
  const content = t(`base.subscribers.${question}Content`, { values: { name: memberName(member) } });
  ask(t(`base.subscribers.${question}Title`), content, () => remove(channel, [member]));
}

/**
 * `onOk` has to return its promise, because the dialog learns of a failure from the rejection.
 */
function ask(title: string, content: string, onOk: () => Promise<void>): void {
  vzConfirm({ title, content, onOk, okText: t('base.subscribers.remove'), okType: 'danger' });
}

/** Passes its failure on, which keeps the question open. */
async function remove(channel: Channel, members: Subscriber[]): Promise<void> {
  const uids = members.map(({ uid }) => uid);
  const complain = beginDeed('base.subscribers.removeFailed', uids.join());
  try {
    await removeChannelSettingSubscribers(channel, uids);
  } catch (failure) {
    complain(failure);
    // Without this the callers would take the failure for a success: the question would close, and
    // so would the removal page.
    throw failure;
  }
  toast.success(t('base.subscribers.removeSuccess'));
}
