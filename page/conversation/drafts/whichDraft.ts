// A chat's draft is written here, in other windows and on other devices, and a person's chat is another one in each
// space, of which the service knows nothing. These rules decide whose text counts.

/** What this computer knows beside the service's one draft of a chat. */
export interface OwnDrafts {
  /**
   * By space. Under '' lies the text of a chat that has only one, or a text that another device wrote in a space that
   * nobody knows: it stands in each that has none of its own, until it is changed in one of them.
   */
  texts: Readonly<Record<string, string>>;
  /** By space, the latest last: what other windows hold beside that text. It takes its place once that is gone. */
  waiting?: Readonly<Record<string, readonly string[]>>;
  /** What a window has just sent, for those that still show it. */
  sent?: string;
  /** What the service may answer without having heard of another device: its last word, and what it was sent since. */
  known: readonly string[];
  /** The space whose text the service has. */
  space: string;
  /** The service couldn't be told of the last change, nor of one since. */
  hasFailed?: boolean;
}

const MOST_KNOWN = 8;

/** With another device's text, which is newer and continues the one that it saw. Unlisted, a chat has none. */
export function withAnswer(own: OwnDrafts | undefined, answer: string | undefined): OwnDrafts {
  if (own && (answer === undefined || own.known.includes(answer))) return own;
  const { texts, space, waiting } = own ?? { texts: {}, space: '' };
  const said = answer ?? '';
  const [text, others] = withNext(said, waiting?.[space] ?? []);
  return {
    texts: { ...texts, [space]: text },
    waiting: { ...waiting, [space]: others },
    known: [said],
    space: said && space,
  };
}

export function draftIn({ texts }: OwnDrafts, space: string): string {
  return texts[space] || texts[''] || '';
}

/** All that the windows of this computer hold for this space. The last one counts. */
export function draftsIn(own: OwnDrafts, space: string): string[] {
  return [...(own.waiting?.[space] ?? []), draftIn(own, space)];
}

/** Whoever writes takes the place of the texts that it has seen. Any other one waits. */
export function withText(own: OwnDrafts, space: string, text: string, seen = draftsIn(own, space)): OwnDrafts {
  const elsewhere = (own.texts[space] && own.texts['']) || '';
  const unseen = draftsIn(own, space).filter((other) => other && other !== text && !seen.includes(other));
  const [next, others] = withNext(text, unseen);
  return {
    ...own,
    texts: { ...own.texts, '': elsewhere, [space]: next },
    waiting: { ...own.waiting, [space]: others },
  };
}

function withNext(text: string, waiting: readonly string[]): [text: string, waiting: readonly string[]] {
  return text ? [text, waiting] : [waiting.at(-1) ?? '', waiting.slice(0, -1)];
}

function isAnyWaiting({ waiting = {} }: Pick<OwnDrafts, 'waiting'>): boolean {
  return Object.values(waiting).some((texts) => texts.length > 0);
}

/** Texts that the service doesn't have: it couldn't be told, or has the one of another space. */
export function hasMoreThanService(own: Omit<OwnDrafts, 'known'>): boolean {
  const { texts, space, hasFailed } = own;
  const isHereOnly = ([other, text]: [string, string]) => text && (hasFailed || (space && other !== space));
  return isAnyWaiting(own) || Object.entries(texts).some(isHereOnly);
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
  if (others.length === 0 && !isAnyWaiting(own) && (own.texts[''] ?? '') === draft) return undefined;
  const texts = Object.fromEntries([...others, ['', own.texts[''] ?? '']]);
  return { texts, waiting: own.waiting, known: [draft], space: draft && own.space };
}
