import type { ImClient } from '@/imClient/ImClient';

export interface FoldSessionPreview {
  participants: readonly { uid: string; name: string }[];
  count: number;
}

const previews = new WeakMap<ImClient, Map<string, FoldSessionPreview>>();

/** The running session of bot replies in each open conversation, by channel key, for the conversation list. */
export function foldSessionPreviewOf(im: ImClient): Map<string, FoldSessionPreview> {
  const ofClient = previews.get(im) ?? new Map<string, FoldSessionPreview>();
  previews.set(im, ofClient);
  return ofClient;
}
