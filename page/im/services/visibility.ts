/** What of a conversation is on screen, read from the page's layout at the time of the call. */
import { floatingHost } from '@/framework/controls/dialogStack';

type Rectangle = Pick<DOMRect, 'top' | 'left' | 'bottom' | 'right' | 'width' | 'height'>;

export interface ConversationScope {
  channelId: string;
  channelType: number;
  /** The one message area that is meant, when the channel may be open in several. */
  viewport?: Element | null;
}

const CHANNEL_ID = 'data-conversation-channel-id';
const CHANNEL_TYPE = 'data-conversation-channel-type';

const hasArea = ({ width, height }: Rectangle) => width > 0 && height > 0;

function isRectangleVisibleWithin(rectangle: Rectangle, container: Rectangle): boolean {
  const { top, left, bottom, right } = rectangle;
  const overlaps = bottom > container.top && right > container.left && top < container.bottom && left < container.right;
  return overlaps && hasArea(rectangle) && hasArea(container);
}

function isElementVisibleInViewport(rectangle: Rectangle, size: { width: number; height: number }): boolean {
  return isRectangleVisibleWithin(rectangle, { ...size, top: 0, left: 0, bottom: size.height, right: size.width });
}

export function isConversationViewportVisible(element: Element | null | undefined, doc = document): boolean {
  return element != null && isOnScreen(element, doc);
}

export function isConversationChannelVisible(scope: ConversationScope, doc = document): boolean {
  return messageAreasOf(scope, doc).some((area) => isOnScreen(area, doc));
}

/** Without a scope, any row with that sequence number counts. A folded run names those of all its messages. */
export function isMessageElementVisible(messageSeq: number, doc = document, scope?: ConversationScope): boolean {
  const places: ParentNode[] = scope ? messageAreasOf(scope, doc) : [doc];
  // The mouse is pressed in the list, which goes on to what is new right after that.
  if (places.some((place) => place instanceof Element && place.matches('[data-held-at-end]'))) return true;
  const rows = `[data-message-seq="${messageSeq}"], [data-message-seqs~="${messageSeq}"]`;
  return places.some((place) =>
    [...place.querySelectorAll(rows)].some((row) => {
      const area = row.closest('[id^="viewport-"]');
      // A thread's area can lie inside its group's, and has sequence numbers of its own.
      if (scope && area !== place) return false;
      return isOnScreen(row, doc) && (!area || showsRow(area, row, doc));
    }),
  );
}

function showsRow(area: Element, row: Element, doc: Document): boolean {
  return isOnScreen(area, doc) && isRectangleVisibleWithin(row.getBoundingClientRect(), area.getBoundingClientRect());
}

function isOnScreen(element: Element, doc: Document): boolean {
  const view = doc.defaultView;
  if (!view || !element.isConnected) return false;
  // It may show around the dialog or panel that lies over it, but nobody reads it there.
  if (element.closest('[inert]') || !floatingHost().contains(element)) return false;
  const size = { width: view.innerWidth, height: view.innerHeight };
  // What isn't displayed has no area, and a hidden parent hands its visibility down.
  return (
    isElementVisibleInViewport(element.getBoundingClientRect(), size) &&
    !['hidden', 'collapse'].includes(view.getComputedStyle(element).visibility)
  );
}

/** Channel ids come from other people, so they are compared and never put into a selector. */
function messageAreasOf({ channelId, channelType, viewport }: ConversationScope, doc: Document): Element[] {
  const areas = viewport ? [viewport] : [...doc.querySelectorAll(`[${CHANNEL_ID}][${CHANNEL_TYPE}]`)];
  return areas.filter(
    (area) => area.getAttribute(CHANNEL_ID) === channelId && area.getAttribute(CHANNEL_TYPE) === String(channelType),
  );
}
