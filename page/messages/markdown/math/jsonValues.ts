const isAlphanumeric = (character = '') => /[A-Za-z0-9]/.test(character);

/** Tells whether a stretch is a whole quoted value inside brackets, as `{"price": "$x_1$"}` has one. */
export function quotedJsonValuesOf(text: string): (start: number, end: number) => boolean {
  if (!/["']\$/.test(text)) return () => false;
  const depths = collectJsonContainerDepth(text);
  return (start, end) => {
    const quote = text[start - 1];
    return (quote === '"' || quote === "'") && text[end] === quote && Boolean(depths[start] && depths[end]);
  };
}

/** For each position, how many matched pairs of brackets lie around it. Brackets inside quotes don't count. */
function collectJsonContainerDepth(text: string): number[] {
  const changes = new Map<number, number>();
  const change = (at: number, by: number) => changes.set(at, (changes.get(at) ?? 0) + by);
  const openers: number[] = [];
  let quote = '';

  for (let at = 0; at < text.length; at++) {
    const character = text.charAt(at);
    if (quote) {
      if (character === '\\') at++;
      else if (character === quote) quote = '';
    } else if (character === '"' || character === "'") {
      const isApostrophe = character === "'" && isAlphanumeric(text[at - 1]) && isAlphanumeric(text[at + 1]);
      if (!isApostrophe) quote = character;
    } else if (character === '{' || character === '[') {
      openers.push(at);
    } else if (character === '}' || character === ']') {
      const opener = openers.at(-1);
      if (opener === undefined || text[opener] !== (character === '}' ? '{' : '[')) continue;
      openers.pop();
      change(opener + 1, 1);
      change(at, -1);
    }
  }

  let depth = 0;
  return Array.from({ length: text.length }, (_, at) => {
    depth += changes.get(at) ?? 0;
    return depth;
  });
}
