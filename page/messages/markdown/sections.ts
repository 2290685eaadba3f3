import { MAY_HOLD_FORMULA } from './plainLine';

/** A definition, markup, or a struck line, which counts only beside others */
const NEEDS_WHOLE = /\]:|^ {0,3}<|^~~[^~]/m;
const FENCE = /^(?:`{3,}(?!`|.*`)|~{3,})/;
const MAY_GO_ON = /^(?:$|\s|[-+*]|\d)/;

/**
 * Cuts Markdown at the blank lines where nothing before them can change by what follows. Drawn one after the other, the
 * sections look like the whole; so a text that grows has only its last one parsed again.
 */
export function splitIntoSections(text: string): string[] {
  // References, blocks of markup and the budget of formulas reach across blank lines.
  if (NEEDS_WHOLE.test(text) || MAY_HOLD_FORMULA.test(text)) return [text];
  const sections: string[] = [];
  let [start, offset] = [0, 0];
  let openFence = '';
  let isAfterBlank = false;

  for (const line of text.split('\n')) {
    if (isAfterBlank && !openFence && !MAY_GO_ON.test(line)) {
      sections.push(text.slice(start, offset));
      start = offset;
    }
    const fence = FENCE.exec(line)?.[0];
    // One that doesn't begin its line stands in a list or a quotation, where only the parser knows its end.
    if (!fence && /```|~~~/.test(line)) break;
    if (fence && !openFence) openFence = fence;
    else if (fence?.startsWith(openFence) && fence === line.trimEnd()) openFence = '';
    isAfterBlank = line === '';
    offset += line.length + 1;
  }
  return [...sections, text.slice(start)];
}
