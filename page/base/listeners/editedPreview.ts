import { findCurrentImConversation } from '@/chat/store/currentImConversations';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { SyncMessageOptions } from '@/im/model/messagePaging';
import { lastStoredInSpace } from '@/im/model/spaceRules';
import { wait } from '@/im/services/wait';
import { systemClock } from '@/imClient/clock';
import { PullMode } from '@/imClient/frames';
import type { Channel } from '@/imClient/records';
import { SerialRuns } from '@/imClient/serialRuns';
import { insistWhileSignedIn } from './backgroundWork';

/** A bot may edit its message several times a second. */
const PAUSE_MS = 30_000;

const renewals = new SerialRuns();

/**
 * The service says who has changed messages of a channel, but not which. The list of chats shows only the last one, and only
 * its writer can have edited that: everybody else has merely read something, and in a large group that happens all the time.
 * The open chat asks as well, but may have read the edited message before the list had it.
 */
export async function renewPreview(channel: Channel, changedBy: string): Promise<void> {
  const lastShown = () => {
    const conversation = findCurrentImConversation(channel);
    return conversation && lastStoredInSpace(conversation);
  };
  if (lastShown()?.fromUID !== changedBy) return;
  await renewals.run(channel.getChannelKey(), async () => {
    const { conversationManager } = currentImRuntime();
    const last = lastShown();
    if (!last) return;
    const options = new SyncMessageOptions({ startMessageSeq: last.messageSeq, pullMode: PullMode.down, limit: 1 });
    const ask = async () => ZERuv.conversationProvider?.syncMessages(channel, options);
    const page = (await insistWhileSignedIn(ask)) ?? [];
    const extras = page.map(({ remoteExtra }) => remoteExtra);
    conversationManager.noteEdits(channel, extras);
    await wait(systemClock, PAUSE_MS);
  });
}
