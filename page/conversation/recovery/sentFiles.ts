import type { UnfinishedWork } from '@/framework/leaving/places';
import { isThere } from '../composer/parts/standIn';
import type { ChatComposerContext } from '../contracts';
import { keepFiles } from './keptFiles';
import { composeRecoveryStore } from './recoveryStore';

/** By chat. Their views may have closed. */
const composersByChat = new Map<string, Set<ChatComposerContext>>();

/** The composers of a chat that may still be sending. The chat's draft adds and removes them. */
export function sendingComposers(key: string): Set<ChatComposerContext> {
  const composers = composersByChat.get(key) ?? new Set();
  composersByChat.set(key, composers);
  return composers;
}

/** Files that go out, or come back to their chat, without its view but not without the page. */
export const sentFiles: UnfinishedWork = {
  name: 'base.leaving.files',
  isUnfinished: () => [...composersByChat.keys()].some((key) => sentFilesOf(key).length > 0),
  keep: () => Promise.all([...composersByChat.keys()].map((key) => keepFiles(key, sentFilesOf(key).filter(isThere)))),
};

function sentFilesOf(key: string): File[] {
  const waiting = composeRecoveryStore.list(key).flatMap((rest) => [...rest.inlineAttachments, ...rest.topAttachments]);
  const sending = [...sendingComposers(key)].flatMap((composer) => composer.sendingFiles());
  return [...waiting.map(({ file }) => file), ...sending];
}
