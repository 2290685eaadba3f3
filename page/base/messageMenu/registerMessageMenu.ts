/*
 * Puts the message menu together from its entries and registers each with the app's endpoints.
 * Every entry is wrapped in a guard that looks at the message before the entry is asked.
 * Registering also starts following whether reactions are available.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { isFlameContent } from '@/im/message/flame';
import { buildReactionMenu, followReactionCapability } from '@/messages/reactions/reactionMenu';
import { buildAddStickerMenu } from '@/messages/stickers/addStickerMenu';
import { forwardEntry, multiSelectEntry, replyEntry } from './conversationEntries';
import { copyEntry, copyImageEntry } from './copyEntries';
import { createThreadEntry } from './createThreadEntry';
import { driveEntry, saveAsEntry } from './fileEntries';
import type { MenuEntry } from './menuEntry';
import { revokeEntry } from './revokeEntry';

/**
 * The number is the sort key given to the registry, and the rows stand in its order. Reactions
 * need a small adapter because their builder takes the channel and not the context.
 */
const ENTRIES: [sid: string, entry: MenuEntry, sort: number][] = [
  ['contextmenus.reply', replyEntry, 0],
  ['contextmenus.copy', copyEntry, 1000],
  ['contextmenus.copyImage', copyImageEntry, 1100],
  ['contextmenus.addSticker', buildAddStickerMenu, 1150],
  ['contextmenus.reaction', (message, context) => buildReactionMenu(message, context.channel()), 1200],
  ['contextmenus.forward', forwardEntry, 2000],
  ['contextmenus.muli', multiSelectEntry, 3000],
  ['contextmenus.revoke', revokeEntry, 4000],
  ['contextmenus.createThread', createThreadEntry, 5000],
  ['contextmenus.drive', driveEntry, 6000],
  ['contextmenus.saveAs', saveAsEntry, 6100],
];

export function registerMessageContextMenus(): void {
  // The guard recognises the recall entry by identity, so wrapping revokeEntry in another function
  // in the table would hide it for burn-after-reading messages.
  for (const [sid, entry, sort] of ENTRIES) {
    // Any other action would bring out the content of a burn-after-reading message.
    const guarded: MenuEntry = (message, context) =>
      entry === revokeEntry || !isFlameContent(message.content) ? entry(message, context) : undefined;
    ZERuv.endpoints.registerMessageContextMenus(sid, guarded, sort);
  }
  followReactionCapability();
}
