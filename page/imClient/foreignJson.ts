/** What joins the letter before it, from marks to skin tones. More of them only cover the neighbours. */
const JOINING = String.raw`[\p{M}\p{Emoji_Modifier}\u00ad\u200c\u200d]`;
const MAX_JOINING = 30;
/** Piece by piece, since an endless one would fill the stack. */
const EXCESS = new RegExp(`(?<=${JOINING}{${MAX_JOINING}})${JOINING}{1,1000}`, 'gu');

/**
 * Between these a line may have no place to break. Ids, addresses and code are made of others, and in Khmer a sign that
 * nobody sees stands between the words.
 */
const TIED = String.raw`[^\0-\x7f\s\u200b\p{Ideographic}\p{RI}]`;
/** Longer than anybody writes without a blank, and whatever is shorter. Flags cost the most. */
const RUN = new RegExp(
  String.raw`(\p{RI}{100}(?=\p{RI})|${TIED}{1000}${JOINING}*(?!${JOINING})(?=${TIED}))|\p{RI}+|${TIED}+`,
  'gu',
);
/** The thinnest blank. A sign without any width wouldn't part letters that are drawn closer together. */
const GAP = '\u200a';

/** One that was put in. It comes first, so that only texts with such a blank cost anything. */
const OWN_GAP = new RegExp(String.raw`${GAP}(?<=(?:\p{RI}{100}|${TIED}{1000})${GAP})(?=\p{RI}|${TIED})`, 'gu');

/** Also in a record that lies in another as a text. */
const LATE_PLACE = /"offset\\*":\d{3}/;

/** Piles and runs of such a length cost nothing yet. Thus it is enough to look at a text now and then. */
const STEP = 240;
/** Some writers of JSON put numbers in place of letters. */
const NUMBERED = String.raw`\\u(?!00[0-7]|3[4-9]|[4-9])....`;
const AMID_RUN = new RegExp(String.raw`[^\\]{0,5}(?:${TIED}|\p{RI}|${NUMBERED}){100}`, 'uy');

/**
 * Reads what other people had a part in. The time to lay out a text grows with the square of the marks on a letter, and
 * of the letters between which no line can break, so a single name or message of a few kilobytes could keep the window
 * from opening.
 */
export function parseForeignJson(json: string): unknown {
  const root = { read: JSON.parse(json) as unknown };
  // No recursion, since a stranger says how deep it is.
  const open: Record<string, unknown>[] = mayHoldRun(json) ? [root] : [];
  for (let node = open.pop(); node; node = open.pop()) {
    for (const [key, value] of Object.entries(node)) {
      if (typeof value === 'string') node[key] = withoutPiles(value);
      else if (typeof value === 'object' && value) open.push(value as Record<string, unknown>);
    }
  }
  return root.read;
}

/** Drops marks that only cover others, and lets a line break in an endless run. All else stays. */
export function withoutPiles(text: string): string {
  if (!mayHoldRun(text)) return text;
  return text.replace(EXCESS, '').replace(RUN, (run, isLong) => (isLong ? run + GAP : run));
}

/** A text without the breaks that `withoutPiles` has put in, for whatever leaves the page. */
export const asWritten = (text: string): string => text.replace(OWN_GAP, '');

/** The same for a record. A mention's place in its text counts the breaks before it, so these stay. */
export function writeJson(record: unknown): string {
  const json = JSON.stringify(record);
  return LATE_PLACE.test(json) ? json : asWritten(json);
}

function mayHoldRun(text: string): boolean {
  for (let at = STEP; at < text.length; at += STEP) {
    AMID_RUN.lastIndex = at;
    if (AMID_RUN.test(text)) return true;
  }
  return false;
}
