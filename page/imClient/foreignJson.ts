/** What joins the letter before it, from marks to skin tones. More of them only cover the neighbours. */
const JOINING = String.raw`\p{M}\p{Emoji_Modifier}\u200c\u200d`;
const MAX_JOINING = 30;
/** Piece by piece, since an endless one would fill the stack. */
const EXCESS = new RegExp(`(?<=[${JOINING}]{${MAX_JOINING}})[${JOINING}]{1,1000}`, 'gu');

/** So many of them cost nothing yet. Thus it is enough to look at a text now and then. */
const STEP = 240;
/** Some writers of JSON put numbers in place of letters. */
const NUMBERED = String.raw`\\u(?:0[3-9a-f]..|1...|20..|fe0.|d83c|dff.)`;
const AMID_PILE = new RegExp(String.raw`[^\\]{0,5}(?:[${JOINING}]|${NUMBERED}){${MAX_JOINING}}`, 'iuy');

/**
 * Reads what other people had a part in. The time to lay out a letter grows with the square of what joins it, so a
 * single name or message of a few kilobytes could keep the window from opening.
 */
export function parseForeignJson(json: string): unknown {
  const root = { read: JSON.parse(json) as unknown };
  // No recursion, since a stranger says how deep it is.
  const open: Record<string, unknown>[] = mayHoldPile(json) ? [root] : [];
  for (let node = open.pop(); node; node = open.pop()) {
    for (const [key, value] of Object.entries(node)) {
      if (typeof value === 'string') node[key] = withoutPiles(value);
      else if (typeof value === 'object' && value) open.push(value as Record<string, unknown>);
    }
  }
  return root.read;
}

export function withoutPiles(text: string): string {
  return mayHoldPile(text) ? text.replace(EXCESS, '') : text;
}

function mayHoldPile(text: string): boolean {
  for (let at = STEP; at < text.length; at += STEP) {
    AMID_PILE.lastIndex = at;
    if (AMID_PILE.test(text)) return true;
  }
  return false;
}
