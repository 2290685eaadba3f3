/*
 * Shows the emoji grid or the sticker list in one scrolling box, with tabs below when stickers are
 * offered. The panel writes its category and scroll position straight into the owner's place
 * object, and reads them back when it is mounted again. Choices go out through the callbacks; the
 * panel doesn't close itself.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { Tabs } from '@/framework/controls/Tabs';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Sticker } from '@/im/sources/commonDataSource';
import { StickerList } from '../stickers/StickerList';
import type { StickerListVM } from '../stickers/StickerListVM';
import { EmojiGrid } from './EmojiGrid';
import { useAllEmoji } from './useAllEmoji';

type Category = 'emoji' | 'sticker';

/** Where the user was in the panel. Its owner keeps it from one opening to the next. */
export interface PanelPlace {
  category: Category;
  scrollTop: number;
}

/**
 * Makes a new object each time, because the panel changes it and two owners must not share one.
 */
export const newPanelPlace = (): PanelPlace => ({ category: 'emoji', scrollTop: 0 });

interface EmojiPanelProps {
  place: PanelPlace;
  onEmoji(key: string): void;
  /** Without it there is no tab of stickers. */
  stickers?: { vm: StickerListVM; onSticker(sticker: Sticker): void };
}

const COLUMNS = 10;

export function EmojiPanel({ place, onEmoji, stickers }: EmojiPanelProps) {
  const { t } = useI18n();
  const emojis = useAllEmoji();
  const [category, setCategory] = useState(place.category);
  // When stickers are switched off, a remembered 'sticker' category falls back to the emoji grid.
  const offered = useRemoteConfig((config) => config.stickerCustomEnabled) ? stickers : undefined;
  const content = useRef<HTMLDivElement>(null);
  // A layout effect runs before the browser paints, so the panel doesn't show its top first and
  // then jump.
  useLayoutEffect(() => {
    content.current?.scrollTo({ top: place.scrollTop });
  }, [place]);

  function select(next: Category) {
    // Writing to place causes no render, so the state is set as well.
    place.category = next;
    setCategory(next);
    content.current?.scrollTo({ top: 0 });
  }

  return (
    <div className="vz-emojipanel">
      <div
        ref={content}
        className="vz-emojipanel__content"
        onScroll={({ currentTarget }) => {
          // Kept without a render, as only the next mount reads it.
          place.scrollTop = currentTarget.scrollTop;
        }}
      >
        {offered && category === 'sticker' ? (
          <StickerList {...offered} />
        ) : (
          <EmojiGrid emojis={emojis} columns={COLUMNS} onSelect={onEmoji} />
        )}
      </div>
      {offered && (
        <Tabs
          className="vz-emojipanel__tabs"
          ariaLabel={t('base.emoji.title')}
          tabs={[
            { value: 'emoji', label: t('base.emoji.title') },
            { value: 'sticker', label: t('base.sticker.tab') },
          ]}
          value={category}
          onSelect={select}
        />
      )}
    </div>
  );
}
