// A chat's draft is written here, in other windows and on other devices, and a person's chat is another one in each
// space, of which the service knows nothing. These rules decide whose text counts.

/** What this computer knows beside the service's one draft of a chat. */
export interface OwnDrafts {
  /**
   * By space. Under '' lies the text of a chat that has only one, or a text that another device wrote in a space that
   * nobody knows: it stands in each that has none of its own, until it is changed in one of them.
   */
  texts: Readonly<Record<string, string>>;
  /** What the service may answer without having heard of another device: its last word, and what it was sent since. */
  known: readonly string[];
  /** The space whose text the service has. */
  space: string;
  /** The service couldn't be told of the last change, nor of one since. */
  hasFailed?: boolean;
}

const MOST_KNOWN = 32;

/** With another device's text, which is newer and continues the one that it saw. Unlisted, a chat has none. */
export function withAnswer(own: OwnDrafts | undefined, answer: string | undefined): OwnDrafts {
  if (own && (answer === undefined || own.known.includes(answer))) return own;
  const { texts, space } = own ?? { texts: {}, space: '' };
  const said = answer ?? '';
  return { texts: { ...texts, [space]: said }, known: [said], space: said && space };
}

export function draftIn({ texts }: OwnDrafts, space: string): string {
  return texts[space] || texts[''] || '';
}

export function withText(own: OwnDrafts, space: string, text: string): OwnDrafts {
  const elsewhere = (own.texts[space] && own.texts['']) || '';
  return { ...own, texts: { ...own.texts, '': elsewhere, [space]: text } };
}

/** Texts that the service doesn't have: it couldn't be told, or has the one of another space. */
export function hasMoreThanService({ texts, space, hasFailed }: Omit<OwnDrafts, 'known'>): boolean {
  return Object.entries(texts).some(([other, text]) => text && (hasFailed || (space && other !== space)));
}

/** What the service should have while the chat is open in this space, and with whose text that leaves it. */
export function forService(own: OwnDrafts, here: string): { draft: string; sent: OwnDrafts } {
  const space = [here, own.space, ...Object.keys(own.texts)].find((one) => own.texts[one]) ?? own.space;
  const draft = own.texts[space] ?? '';
  // After a failure nobody knows what has arrived. Most likely it is one of the first or of the last.
  const [known, half] = [own.known.filter((text) => text !== draft), MOST_KNOWN / 2];
  const mostLikely = known.length < MOST_KNOWN ? known : [...known.slice(0, half), ...known.slice(1 - half)];
  return { draft, sent: { ...own, known: [...mostLikely, draft], space } };
}

/** The service has confirmed this text. Answers nothing when all else can be forgotten. */
export function withConfirmed(own: OwnDrafts, draft: string): OwnDrafts | undefined {
  const others = Object.entries(own.texts).filter(([space, text]) => text && space);
  if (others.length === 0 && (own.texts[''] ?? '') === draft) return undefined;
  const texts = Object.fromEntries([...others, ['', own.texts[''] ?? '']]);
  return { texts, known: [draft], space: draft && own.space };
}
