import { useEffect, useState } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import type { PickerEmoji } from './EmojiGrid';

/** Every emoji of the service, in its order. One of Unicode is its own name, which a screen reader can say. */
export function useAllEmoji(): PickerEmoji[] {
  const [emojis, setEmojis] = useState(readAll);
  useEffect(() => subscribeBus('emoji-manifest-updated', () => setEmojis(readAll())), []);
  return emojis;
}

function readAll(): PickerEmoji[] {
  const service = DefaultEmojiService.shared;
  return service
    .getAllEmoji()
    .map((emoji) => (service.isCustomEmoji(emoji.key) ? emoji : { ...emoji, name: emoji.key }));
}
