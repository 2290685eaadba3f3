/*
 * Builds the menu entry that collects a sticker from a message, and carries out its click. No
 * entry is offered if custom stickers are switched off, the content isn't a sticker, or it has no
 * address or no bitmap format. A successful collection is confirmed by a toast and announced on
 * the bus, which makes the mounted sticker lists load again.
 */
import { SmilePlus } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import type { MessageContextMenuItem } from '@/framework/registry/endpointCommon';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import type { Message } from '@/imClient/records';
import { LottieSticker } from './stickerContent';
import { isBitmapStickerFormat } from './stickerRules';

/**
 * Merges the event into the bus's own types; it carries no data.
 */
declare module '@/framework/app/bus' {
  interface BusEvents {
    'stickers-updated': undefined;
  }
}

const QUOTA_EXCEEDED = 'err.server.sticker.quota_exceeded';

/** The menu entry that puts a sticker of a message among the user's own. Animations can't be collected. */
export function buildAddStickerMenu({ content }: Pick<Message, 'content'>): MessageContextMenuItem | undefined {
  if (!ZERuv.remoteConfig.stickerCustomEnabled || !(content instanceof LottieSticker)) return undefined;
  if (!content.url || !isBitmapStickerFormat(content.format)) return undefined;
  return {
    title: t('base.module.contextMenus.addSticker'),
    actionKey: 'addSticker',
    group: 'processing',
    icon: <SmilePlus />,
    // The promise can be dropped, since collect handles its failures itself.
    onClick: () => void collect(content),
  };
}

async function collect({ url, placeholder }: LottieSticker): Promise<void> {
  const complain = beginDeed('base.sticker.collectFailed');
  try {
    await ZERuv.dataSource.commonDataSource.collectSticker({ path: url, placeholder: placeholder || undefined });
    toast.success(t('base.sticker.collectSuccess'));
    ZERuv.mittBus.emit('stickers-updated');
  } catch (failure) {
    // A full collection gets a text of its own; any other failure is passed on as it is.
    const isFull = failure instanceof ApiFailure && failure.code === QUOTA_EXCEEDED;
    complain(isFull ? t('base.sticker.quotaExceeded') : failure);
  }
}
