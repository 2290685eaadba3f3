/*
 * Decides whether an incoming message may bring a tone and a popup. getNotifyDecision first
 * applies the checks that rule out both, from the global switch to muted channels, and reads the
 * quick mute state only for a message that passes them. That state then settles tone and popup
 * separately. The path and silence checks are exported, so they can be asked without the rest.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { isChannelMuted } from '@/im/model/quietChannels';
import { shouldSkipMessageForSpace } from '@/im/model/spaceRules';
import { isSystemContentType } from '@/imClient/contentRegistry';
import { StreamFlag } from '@/imClient/frames';
import type { Message } from '@/imClient/records';
import type { QuickMuteState } from '../quickMute/quickMuteState';
import { quickMuteStore } from '../quickMute/quickMuteStore';

export interface NotifyDecision {
  playSound: boolean;
  showPopup: boolean;
}

/**
 * '/d/ab-1' and '/ppt/d/ab-1/' match, while '/d/' lacks an id and '/d/ab-1/edit' goes on after it.
 */
const DOCUMENT_PATH = /^(\/ppt)?\/d\/[\w-]{1,128}\/*$/;

/** A document on a page of its own, where nothing may interrupt. */
export function isDocumentScenePath(path: string): boolean {
  return DOCUMENT_PATH.test(path);
}

export function isDocumentFocusScene(): boolean {
  return isDocumentScenePath(ZERuv.route.addressPath());
}

/** A message that no window alerts, whatever its settings and whatever it shows. */
export function isSilentMessage(message: Message): boolean {
  const { header, contentType, fromUID, streamOn, streamFlag, streamSeq = 0 } = message;
  // A chunk without a sequence number counts as 0, and so as the start of its stream, which may
  // still alert.
  const isLaterChunk = streamOn && streamFlag !== StreamFlag.start && streamSeq > 0;
  const isNotice = isSystemContentType(contentType) || contentType === MessageContentTypeConst.summaryNotify;
  return !header.reddot || header.noPersist || isLaterChunk || isNotice || fromUID === ZERuv.loginInfo.uid;
}

function allowNotify(message: Message): boolean {
  if (ZERuv.shared.notificationIsClose || isDocumentFocusScene() || isSilentMessage(message)) return false;
  return !shouldSkipMessageForSpace(message) && !isChannelMuted(message.channel);
}

export function allowedDuring({ active, scope }: QuickMuteState): NotifyDecision {
  return { playSound: !active || scope === 'sound', showPopup: !active };
}

export async function getNotifyDecision(message: Message): Promise<NotifyDecision> {
  return allowNotify(message) ? allowedDuring(await quickMuteStore.getState()) : { playSound: false, showPopup: false };
}
