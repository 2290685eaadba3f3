/*
 * Lets the user choose a reaction in a flyout. It begins with a small grid of usual emoji, and the
 * entry for more swaps in the whole panel. From either, a choice runs through `select`, which
 * reports the key and then closes.
 */
import { Ellipsis } from 'lucide-react';
import { useState } from 'react';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { useI18n } from '@/framework/text/I18nProvider';
import { EmojiGrid } from '../emoji/EmojiGrid';
import { EmojiPanel, newPanelPlace } from '../emoji/EmojiPanel';

/**
 * `key` is what a choice reports; `word` only finds the picture and the translated name.
 */
const DEFAULT_TOKENS = [
  { key: '[使命必达]', word: 'mission' },
  { key: '[崇尚行动]', word: 'action' },
  { key: '[有品位]', word: 'taste' },
  { key: '[尚方宝剑]', word: 'shangfang' },
] as const;

const DEFAULT_FREQUENT = [
  { key: '👍', word: 'thumbsUp' },
  { key: '👌', word: 'ok' },
  { key: '😁', word: 'grin' },
  { key: '🌹', word: 'rose' },
  { key: '🎉', word: 'celebrate' },
  { key: '❤️', word: 'heart' },
  { key: '🔥', word: 'fire' },
] as const;

/**
 * With the entry for more, the eleven usual emoji come to twelve: two rows of six.
 */
const COLUMNS = 6;

interface Props {
  point: { x: number; y: number };
  selectedKeys: string[];
  onSelect(key: string): void;
  onClose(): void;
}

/** The few usual reactions at a point of the window, and behind "More" all emoji. */
export function MessageReactionPicker({ point, selectedKeys, onSelect, onClose }: Props) {
  const { t } = useI18n();
  // Noted on the first render, before the flyout can take the focus, and kept when the panel
  // replaces the grid. It has the shape of a ref because the flyout takes it as `triggerRef`.
  const [opener] = useState(() => ({
    current: document.activeElement instanceof HTMLElement ? document.activeElement : null,
  }));
  const [full, setFull] = useState(false);
  // Passed uncalled, so React runs it once and redraws keep the same place.
  const [place] = useState(newPanelPlace);
  // `mission` gives `/emoji/custom_mission.png`, so that file must exist under this name. The
  // plain emoji carry no image.
  const usual = [
    ...DEFAULT_TOKENS.map((token) => ({ ...token, image: `/emoji/custom_${token.word}.png` })),
    ...DEFAULT_FREQUENT,
  ].map((emoji) => ({ ...emoji, name: t(`base.reaction.emoji.${emoji.word}`) }));

  function select(key: string) {
    onSelect(key);
    onClose();
  }

  return (
    <NavFlyout
      // The button that had the focus goes with the small picker, so the panel takes it anew.
      key={String(full)}
      open
      onOpenChange={onClose}
      triggerRef={opener}
      point={point}
      size="lg"
      placement="top-start"
      role="dialog"
      ariaLabel={t('base.module.contextMenus.react')}
      className={full ? 'vz-emoji-flyout' : undefined}
    >
      {full ? (
        <EmojiPanel place={place} onEmoji={select} />
      ) : (
        <EmojiGrid
          emojis={usual}
          columns={COLUMNS}
          selectedKeys={selectedKeys}
          onSelect={select}
          more={{ label: t('base.reaction.more'), icon: <Ellipsis />, onClick: () => setFull(true) }}
        />
      )}
    </NavFlyout>
  );
}
