// Where only the text of a page is kept, 10³ would become another number. So what the page raises or lowers is written
// with the signs there are for that, or else as somebody would type it.

const PARTS = 'sup, sub, [style*="vertical-align"], msup > * + *, msub > * + *, msubsup > * + *, mfrac > * + *, msqrt';

/** Each character with its sign. Blanks and commas stand between others. */
const RAISED = signsOf('  ,,0⁰1¹2²3³4⁴5⁵6⁶7⁷8⁸9⁹+⁺-⁻−⁻=⁼(⁽)⁾aᵃbᵇcᶜdᵈeᵉfᶠgᵍhʰiⁱjʲkᵏlˡmᵐnⁿoᵒpᵖrʳsˢtᵗuᵘvᵛwʷxˣyʸzᶻ');
const LOWERED = signsOf('  ,,0₀1₁2₂3₃4₄5₅6₆7₇8₈9₉+₊-₋−₋=₌(₍)₎aₐeₑhₕiᵢjⱼkₖlₗmₘnₙoₒpₚrᵣsₛtₜuᵤvᵥxₓ');

/** Raised for its looks alone. */
const ENDING = /^(?:st|nd|rd|th|tm|sm)$/i;
/** More is small print. */
const LONGEST_TERM = 20;
/** A power or an index, and not the mark of a note in brackets. */
const TERM = /^(?=.*[\p{Ll}\p{Lu}\p{Nd}])(?!\[)[!-~−\p{Script=Greek}\p{No}\p{Lm}]+$/u;

function signsOf(pairs: string): Map<string, string> {
  return new Map(Array.from(pairs.matchAll(/(.)(.)/g), ([, character = '', sign = '']) => [character, sign]));
}

export function writeRaisedAndLowered(body: HTMLElement): void {
  // The formula once more, for the eye.
  for (const drawn of body.querySelectorAll('.katex-mathml + .katex-html')) drawn.remove();
  // From the innermost, so that 2^(2³) holds.
  for (const element of [...body.querySelectorAll(PARTS)].reverse()) {
    const kind = kindOf(element);
    if (kind === 'sup') write(element, RAISED, '^');
    else if (kind === 'sub') write(element, LOWERED, '_');
    else if (kind === 'msqrt') mark(element, '√');
    else if (kind === 'mfrac') {
      if (element.previousElementSibling) mark(element.previousElementSibling, '');
      mark(element, '/');
    }
  }
}

function kindOf(element: Element): string | undefined {
  const { localName, parentElement, nextElementSibling } = element;
  if (/^(?:sup|sub|msqrt)$/.test(localName)) return localName;
  const formula = /^m(?:sup|sub|subsup|frac)$/.exec(parentElement?.localName ?? '')?.[0];
  if (formula === 'mfrac') return formula;
  if (formula === 'msubsup') return nextElementSibling ? 'sub' : 'sup';
  return formula?.slice(1) ?? /vertical-align:\s*(sup|sub)/.exec(element.getAttribute('style') ?? '')?.[1];
}

function write(element: Element, signs: Map<string, string>, sign: string): void {
  const text = element.textContent.trim();
  if (text.length > LONGEST_TERM || ENDING.test(text)) return;
  if ([...text].every((character) => signs.has(character))) signText(element, signs);
  else if (TERM.test(text)) mark(element, sign);
}

/** Puts the sign before all of the term. */
function mark(element: Element, sign: string): void {
  const isOne = /^(?:[\d.]+|.)$/u.test(element.textContent.trim());
  element.prepend(isOne ? sign : `${sign}(`);
  if (!isOne) element.append(')');
}

function signText({ childNodes }: Node, signs: Map<string, string>): void {
  for (const node of childNodes) {
    if (node instanceof Text)
      node.data = Array.from(node.data, (character) => signs.get(character) ?? character).join('');
    else signText(node, signs);
  }
}
