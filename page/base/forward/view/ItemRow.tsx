/*
 * Draws one candidate with its checkbox and, for a person whose bots are known, a button that
 * unfolds them. The row reports a click at once, but its visibility only after it has stayed for a
 * moment. Selection comes from outside, and only the folding belongs to the row.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { memo, useEffect, useEffectEvent, useState } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { Checkbox } from '@/framework/controls/Checkbox';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { Tag } from '@/framework/controls/Tag';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ForwardItem } from '@/im/services/overlayHost';
import { isPersonTarget } from '../forwardItems';
import type { Bot } from '../pickerState';
import { BotName } from './BotChoices';

/** The row's request then holds up no paint, and a row that is only scrolled past makes none. */
const VISIBLE_AFTER_MS = 100;

interface ItemRowProps {
  item: ForwardItem;
  selected: boolean;
  /** A flat row that says in a second line what kind of chat it is. */
  withMeta: boolean;
  /**
   * Goes to the checkbox and the bots button alike, so the two enter or leave the tab order
   * together.
   */
  tabIndex: number;
  /** The person's own bots, shown for information. */
  bots?: readonly Bot[];
  onToggle(item: ForwardItem): void;
  onVisible(item: ForwardItem): void;
}

/**
 * With `memo`, a row is drawn again only when one of its props changes. This pays off as long as
 * the parent passes the same items and callbacks, not new ones at each render.
 */
export const ItemRow = memo(function ItemRow(props: ItemRowProps) {
  const { item, selected, withMeta, tabIndex, bots, onToggle, onVisible } = props;
  const { t } = useI18n();
  // Lives as long as the mounted row, so a row that is taken out and put back starts folded.
  const [unfolded, setUnfolded] = useState(false);
  // Reads the latest item and callback when the timer fires, though the effect below is set up
  // only once.
  const reportVisible = useEffectEvent(() => onVisible(item));
  // Runs once per mounted row, so new props neither restart the wait nor report the row again.
  useEffect(() => {
    const timer = setTimeout(() => reportVisible(), VISIBLE_AFTER_MS);
    // A row that is gone after 60 ms clears its timer here and reports nothing.
    return () => clearTimeout(timer);
  }, []);
  // Falsy for an internal chat. Otherwise it is the text itself, shown as a tag in a one-line row
  // and appended to the second line in the other kind.
  const external = item.isExternal && t('base.forwardModal.external');

  return (
    <>
      <div
        className={classNames(
          'vz-forward-row',
          withMeta ? 'vz-forward-row--meta' : item.parentChannelID && 'vz-forward-row--child',
        )}
      >
        <Checkbox checked={selected} ariaLabel={item.displayName} tabIndex={tabIndex} onCheck={() => onToggle(item)}>
          <VZAvatar channel={item} size={withMeta ? 32 : 24} lazy />
          <span className="vz-forward-row__lines">
            <span className="vz-forward-row__name">
              <CutText>{item.displayName}</CutText>
              {item.isAI && <AiBadge size="small" />}
              {!withMeta && external && <Tag>{external}</Tag>}
            </span>
            {withMeta && (
              <span className="vz-forward-row__meta">
                {t(kindText(item))}
                {external && ` · ${external}`}
              </span>
            )}
          </span>
        </Checkbox>
        {bots && (
          <IconButton
            size="sm"
            icon={unfolded ? <ChevronDown /> : <ChevronRight />}
            label={t(unfolded ? 'base.forwardModal.hideBotsPreview' : 'base.forwardModal.showBotsPreview', {
              values: { count: bots.length },
            })}
            aria-expanded={unfolded}
            tabIndex={tabIndex}
            onClick={() => setUnfolded(!unfolded)}
          />
        )}
      </div>
      {unfolded && (
        <div className="vz-forward-bots">
          {bots?.map(({ uid, name }) => (
            <Checkbox key={uid} disabled>
              <BotName name={name} />
            </Checkbox>
          ))}
        </div>
      )}
    </>
  );
});

function kindText(item: ForwardItem) {
  // Asked first, because the test below knows only two answers and would call a thread a direct
  // chat or a group.
  if (item.isThread) return 'base.forwardModal.kindThread';
  return isPersonTarget(item) ? 'base.forwardModal.kindDirect' : 'base.forwardModal.kindGroup';
}
