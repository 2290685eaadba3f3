/*
 * Tells whether a message is an agent's progress card and whether that card still counts as
 * running. The document is taken from the card edit when there is one, recognised by the layout
 * named in its metadata, and its header text is then compared with the markers of an active run.
 * Cards are JSON of unknown shape, so the way down to the header checks types and turns a
 * malformed card into a missing header instead of an exception.
 */
import { textOf } from '@/imClient/contents';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { Message } from '@/imClient/records';
import { MessageContentTypeConst } from '../../model/contentTypes';

const AGENT_PROGRESS_LAYOUT = 'agent_progress_v1';
/** A header that starts with anything else, a check mark or a warning sign say, has come to its end. */
const ACTIVE_HEADER_MARKERS = ['🤖', '⏳'];

export function isCardEdit({ isEdit, contentEdit }: Message['remoteExtra']): boolean {
  return isEdit && contentEdit?.contentType === MessageContentTypeConst.interactiveCard;
}

/** An agent updates its card by editing the message. */
export function resolveEffectiveCardContent({ content, remoteExtra }: Pick<Message, 'content' | 'remoteExtra'>) {
  return (isCardEdit(remoteExtra) && remoteExtra.contentEdit) || content;
}

/** The card document as it reads now, when the message is a progress card. */
export function resolveProgressCard(message: Pick<Message, 'content' | 'remoteExtra'>): JsonObject | undefined {
  // The original content decides here, so a text that was later edited into a card does not become
  // a progress card.
  if (message.content.contentType !== MessageContentTypeConst.interactiveCard) return undefined;
  const card = resolveEffectiveCardContent(message).contentObj?.card;
  return isJsonObject(card) && isAgentProgressCard(card) ? card : undefined;
}

export function isAgentProgressCard({ metadata }: JsonObject): boolean {
  return isJsonObject(metadata) && metadata.zuno_layout === AGENT_PROGRESS_LAYOUT;
}

export function isNonTerminalProgressCard(card: JsonObject | undefined): boolean {
  const header = card && isAgentProgressCard(card) ? getProgressCardHeaderText(card) : undefined;
  // A card without a readable header matches no marker and so counts as ended: "⏳ Searching" is
  // running, "Done" or a missing header is not.
  return ACTIVE_HEADER_MARKERS.some((marker) => header?.startsWith(marker));
}

function getProgressCardHeaderText(card: JsonObject): string | undefined {
  const columnSet = objectsIn(card.body).find(({ type }) => type === 'ColumnSet');
  const [column] = objectsIn(columnSet?.columns);
  // Blank elements are passed over, so items reading "  " and "⏳ Searching" give "⏳ Searching".
  return objectsIn(column?.items)
    .map((item) => textOfElement(item).trim())
    .find(Boolean);
}

function textOfElement({ type, text, inlines }: JsonObject): string {
  if (type === 'TextBlock') return textOf(text);
  if (type !== 'RichTextBlock') return '';
  return objectsIn(inlines)
    .map((inline) => textOf(inline.text))
    .join('');
}

function objectsIn(list: unknown): JsonObject[] {
  return Array.isArray(list) ? list.filter(isJsonObject) : [];
}
