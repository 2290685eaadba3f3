import { type ReactNode, useRef, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { PlacedTooltip, placeDescription } from './PlacedTooltip';
import './MarketCard.css';

/** What the analytics record of a press: `market_card_opened`, the asset's id and its kind. */
export interface CardTrack {
  event: string;
  id: string;
  itemType: string;
}

interface MarketCardProps {
  /** Names the button that opens the card. */
  label: string;
  title: string;
  icon: ReactNode;
  /** Who published it, usually a `PublisherLine`. */
  publisher?: ReactNode;
  /** Published by the platform itself. */
  official?: boolean;
  description: string;
  tags: readonly string[];
  /** Under the tags, which otherwise stand beside the button. */
  footer?: ReactNode;
  /** The button on the card, which doesn't open it. */
  action?: { label: string; onPress(): void; track?: CardTrack };
  track?: CardTrack;
  /** A mouse opens it as soon as its button goes down. A finger may be about to scroll. */
  opensOnPress?: boolean;
  onOpen(): void;
}

/** One asset in the grid of a market. A press anywhere opens it, except on the other buttons; its title does for keys. */
export function MarketCard(props: MarketCardProps) {
  const { label, title, icon, publisher, official, description, tags, footer, action, opensOnPress, onOpen } = props;
  const hasPressCounted = useRef(false);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the title is a button, whose click by a key arrives here too
    <article
      className={classNames('vz-mcp-card', official && 'vz-mcp-card--official')}
      {...trackAttributes(props.track)}
      onPointerDown={(event) => {
        hasPressCounted.current = opensOnPress === true && event.pointerType === 'mouse';
        if (hasPressCounted.current && event.button === 0 && !isOnOtherButton(event)) onOpen();
      }}
      onClick={(event) => {
        const isByKey = event.detail === 0;
        if ((!hasPressCounted.current || isByKey) && !isOnOtherButton(event)) onOpen();
      }}
    >
      <div className="vz-mcp-card__head">
        {icon}
        <div className="vz-mcp-card__names">
          <h3 className="vz-mcp-card__title">
            <button type="button" data-opens-card aria-label={label} title={title}>
              {title}
            </button>
          </h3>
          {publisher}
        </div>
      </div>
      <Description text={description} />
      {footer && <CardTags tags={tags} />}
      {(footer || action || tags.length > 0) && (
        <div className="vz-mcp-card__foot">
          {footer ?? <CardTags tags={tags} />}
          {action && (
            <VZButton
              size="sm"
              className="vz-mcp-card__action"
              {...(trackAttributes(action.track) ?? { 'data-track-ignore': true })}
              onClick={action.onPress}
            >
              {action.label}
            </VZButton>
          )}
        </div>
      )}
    </article>
  );
}

function isOnOtherButton({ target }: { target: EventTarget }): boolean {
  return target instanceof Element && target.closest('button:not([data-opens-card])') !== null;
}

function trackAttributes(track: CardTrack | undefined) {
  return track && { 'data-track': track.event, 'data-object-id': track.id, 'data-track-item-type': track.itemType };
}

function Description({ text }: { text: string }) {
  const [cut, setCut] = useState<HTMLElement>();
  return (
    <>
      <p
        className="vz-mcp-card__description"
        onPointerEnter={({ currentTarget: box }) => {
          const isCut = box.scrollHeight > box.clientHeight || box.scrollWidth > box.clientWidth;
          setCut(text.trim() && isCut ? box : undefined);
        }}
        onPointerLeave={() => setCut(undefined)}
        onPointerDown={() => setCut(undefined)}
      >
        {text}
      </p>
      {cut && (
        <PlacedTooltip anchor={cut} place={placeDescription}>
          {text}
        </PlacedTooltip>
      )}
    </>
  );
}

const VISIBLE_TAGS = 3;
const MORE_TAGS_DELAY_MS = 100;

/** The first tags, and the others behind a "+2". */
function CardTags({ tags }: { tags: readonly string[] }) {
  const hidden = tags.slice(VISIBLE_TAGS);
  if (tags.length === 0) return null;
  return (
    <div className="vz-mcp-card__tags">
      {tags.slice(0, VISIBLE_TAGS).map((tag) => (
        <Tag key={tag} title={tag}>
          <span className="vz-mcp-card__tag">{tag}</span>
        </Tag>
      ))}
      {hidden.length > 0 && (
        <Tooltip content={hidden.join('、')} delay={MORE_TAGS_DELAY_MS}>
          <Tag role="img" aria-label={hidden.join(', ')}>
            +{hidden.length}
          </Tag>
        </Tooltip>
      )}
    </div>
  );
}
