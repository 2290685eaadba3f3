import type { JsonObject } from '@/imClient/frames';
import { type CardSenderClass, isTrustedCardSender } from '@/messages/cards/cardSender';
import type { InteractiveCardContent } from '@/messages/cards/interactiveCardContent';
import { hasTooMuchText } from './renderBudget';
import { validateCardForZuno } from './validateCard';

/** For display only. */
const CARD_PROFILE_ZUNO_V1 = 'zuno/v1';
/** With inputs and submit actions. */
const CARD_PROFILE_ZUNO_V2 = 'zuno/v2';
const NEWEST_SCHEMA = { major: 1, minor: 6 };

export const KILN_RENDER_PROFILE = 'zuno-chat/v1';
export type RenderProfile = 'legacy' | typeof KILN_RENDER_PROFILE;

export interface CardToDraw {
  kind: 'card';
  card: JsonObject;
  /** The user may fill it in and send it. Nobody would hear the answer to a webhook's card. */
  interactive: boolean;
  renderProfile: RenderProfile;
  /** The same for two decisions whose drawings would be the same. */
  drawingKey: string;
}

/** A hint is the plain text with the advice to update the client. */
type CardBody = CardToDraw | { kind: 'plain' | 'hint' };

type CardFields = Pick<InteractiveCardContent, 'card' | 'profile' | 'cardVersion' | 'renderProfile'>;

/** Only the sender counts, not who a forwarded card says it came from: anybody can write that. */
export function decideCardBody(content: CardFields, sender: CardSenderClass): CardBody {
  if (!isTrustedCardSender(sender)) return { kind: 'plain' };
  const { card, profile, cardVersion } = content;
  const renderProfile = resolveCardRenderProfile(content.renderProfile);
  if (!renderProfile || !negotiate(profile, cardVersion)) return { kind: 'hint' };

  const allowInteractive = profile === CARD_PROFILE_ZUNO_V2;
  const json = validateCardForZuno(card, { allowInteractive }).ok && serialize(card);
  if (!json || hasTooMuchText(json)) return { kind: 'plain' };
  const drawingKey = `${renderProfile}:${allowInteractive ? 'v2' : 'v1'}:${json}`;
  return { kind: 'card', card, interactive: sender === 'bot', renderProfile, drawingKey };
}

const decided = new WeakMap<CardFields, { sender: CardSenderClass; body: CardBody }>();

/** Decides once for each content, however often its row is drawn. An edit brings a new content. */
export function cardBodyOf(content: CardFields, sender: CardSenderClass): CardBody {
  const known = decided.get(content);
  if (known?.sender === sender) return known.body;
  const body = decideCardBody(content, sender);
  decided.set(content, { sender, body });
  return body;
}

function resolveCardRenderProfile(text: string): RenderProfile | undefined {
  const name = text.trim();
  if (name === '') return 'legacy';
  return name === KILN_RENDER_PROFILE ? name : undefined;
}

function negotiate(profile: string, cardVersion: string): boolean {
  const version = /^(\d+)\.(\d+)$/.exec(cardVersion.trim());
  if (!version || (profile !== CARD_PROFILE_ZUNO_V1 && profile !== CARD_PROFILE_ZUNO_V2)) return false;
  const [major, minor] = [Number(version[1]), Number(version[2])];
  return major === NEWEST_SCHEMA.major ? minor <= NEWEST_SCHEMA.minor : major < NEWEST_SCHEMA.major;
}

/** The budget doesn't look into an action's `data`, which may be too deep for the stack. */
function serialize(card: JsonObject): string | undefined {
  try {
    return JSON.stringify(card);
  } catch {
    return undefined;
  }
}
