import { SmilePlus } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { createOverlay, type Overlay } from '@/framework/controls/overlays';
import type { MessageContextMenuItem } from '@/framework/registry/endpointCommon';
import { t } from '@/framework/text/i18n';
import { canWriteMessageReaction } from '@/im/reactions/reactionCapability';
import type { ChannelRef } from '@/imClient/channelIds';
import { BuiltInContentType } from '@/imClient/contents';
import type { Message } from '@/imClient/records';
import { MessageReactionPicker } from './MessageReactionPicker';
import { isMessageReactionChannelSupported, messageReactionController } from './toggle';

let reactionPickerOverlay: Overlay | undefined;
let lastPointer = { x: 0, y: 0 };

/** There is one picker in the page. It outlives the row that opened it, which the list may take away. */
export function openReactionPicker(message: Message, channel: ChannelRef, point: { x: number; y: number }): void {
  reactionPickerOverlay?.close();
  const overlay = createOverlay();
  reactionPickerOverlay = overlay;
  overlay.show(
    <MessageReactionPicker
      point={point}
      selectedKeys={messageReactionController.selectedKeys(message)}
      onSelect={(key) => void messageReactionController.toggle(message, key, channel)}
      onClose={overlay.close}
    />,
  );
}

/** The entry "React" of a text that the service has stored. */
export function buildReactionMenu(message: Message, channel: ChannelRef): MessageContextMenuItem | undefined {
  const isStoredText = message.contentType === BuiltInContentType.text && Boolean(message.messageID);
  if (!isStoredText || !canWriteMessageReaction() || !isMessageReactionChannelSupported(channel.channelType)) {
    return undefined;
  }
  return {
    title: t('base.module.contextMenus.react'),
    actionKey: 'reaction',
    group: 'processing',
    icon: <SmilePlus />,
    onClick: () => openReactionPicker(message, channel, lastPointer),
  };
}

function trackPointer({ clientX: x, clientY: y }: MouseEvent): void {
  lastPointer = { x, y };
}

/**
 * A menu entry doesn't know where it was pressed, so the presses are followed for as long as reactions may be
 * changed. An open picker closes when that ends.
 */
export function followReactionCapability(): void {
  const follow = () => {
    const canWrite = canWriteMessageReaction();
    for (const name of ['contextmenu', 'mousedown'] as const) {
      if (canWrite) document.addEventListener(name, trackPointer, true);
      else document.removeEventListener(name, trackPointer, true);
    }
    if (!canWrite) reactionPickerOverlay?.close();
  };
  follow();
  ZERuv.remoteConfig.addConfigChangeListener(follow);
}
