/*
 * Renders whole messages through MarkdownContent and compares the visible text with what is
 * expected, formulas marked by kind. The typesetter is fetched late, so one formula is drawn
 * before the tests begin; after that, read looks at the result right after rendering, without
 * waiting. The tables cover which stretches count as formulas, the remaining cases the limits for
 * one text.
 */
import { cleanup, render, waitFor } from '@testing-library/react';
import { beforeAll, describe, expect, it } from 'vitest';
import { MarkdownContent } from '../MarkdownContent';

const tex = String.raw;

/** The text as it shows, with «inline» and ⟦display⟧ formulas as the typesetter got them. */
function read(content: string, allowSingleDollarMath = false): string {
  const { container } = render(<MarkdownContent {...{ content, allowSingleDollarMath }} />);
  // The copy is what gets changed, so the elements that React manages stay as it drew them.
  const copy = container.cloneNode(true) as Element;
  for (const formula of copy.querySelectorAll('.katex')) {
    // KaTeX puts the TeX it was given into the annotation element of its MathML, so the source can
    // be read back from there.
    const source = formula.querySelector('annotation')?.textContent.trim();
    formula.replaceWith(formula.closest('.katex-display') ? `⟦${source}⟧` : `«${source}»`);
  }
  return copy.textContent.trim();
}

const count = (text: string, sign: string) => text.split(sign).length - 1;
const formulas = (length: number) => Array.from({ length }, (_, index) => `$x^${index}$`).join(' ');

beforeAll(async () => {
  const { container } = render(<MarkdownContent content="$x^2$" />);
  await waitFor(() => expect(container.querySelector('.katex')).not.toBeNull(), { timeout: 60_000 });
  cleanup();
}, 60_000);

describe('in a chat', () => {
  it.each([
    ['$x_1$ costs $5 and $6', '«x_1» costs $5 and $6'],
    ['$5 for ($x^2$)', '$5 for («x^2»)'],
    ['so $$ x^2 $$ holds', 'so «x^2» holds'],
    [tex`$\alpha 加 two words$`, tex`«\alpha 加 two words»`],
    ['$$\na/b\n$$', '⟦a/b⟧'],
    ['> so $$ much\n> $$\n> a+b\n> $$', 'so $$ much\n⟦a+b⟧'],
    ['- so\n\n  $$\n  a+b\n  $$', 'so\n⟦a+b⟧'],
    ['> $$\n> a\n> - b\n> $$\n\n- c', '⟦a\n- b⟧\n\n\nc'],
    [tex`$$ \| a_1 \| $$`, tex`⟦\| a_1 \|⟧`],
    [tex`$$\{a\} \\ b\%$$`, tex`⟦\{a\} \\ b\%⟧`],
    [tex`$\sin \{x\}$ but \{ \\ \* ¡`, tex`«\sin \{x\}» but \{ \\ \* ¡`],
    [tex`\$x^2\$ &#36;x^2&dollar; $y^2$`, '$x^2$ $x^2$ «y^2»'],
    [tex`$a \* b$ &iexcl; $y^2$`, tex`$a \* b$ &iexcl; «y^2»`],
    ['"$x^2$" {"a": "$x^2$"}', '"«x^2»" {"a": "$x^2$"}'],
    ['<i>$x^2$</i> `$x^2$ \\{`', '<i>«x^2»</i> $x^2$ \\{'],
    ['```math\na+b\n```', '⟦a+b⟧'],
    [tex`so \( x = 2 \), **\(a_1 * b_1\)** and 矩阵\(A\)的`, 'so «x = 2», «a_1 * b_1» and 矩阵«A»的'],
    [tex`\(2 \text{ hours}\) cost \( \$5 \), 20% \(20%\)`, tex`«2 \text{ hours}» cost «\$5», 20% «20\%»`],
    ['So:\n\\[ 5 \\]\n- a\n  \\[  \n  b  \n  - c\n  \\]\n\n\\[1\\]', 'So:\n⟦5⟧\n\na\n⟦b\n- c⟧\n\n[1]'],
    ['```math\n\\frac{\n```', '\\frac{'],
  ])('finds the formulas of %j', (content, expected) => {
    expect(read(content)).toBe(expected);
  });

  // The input is its own expected output here, so dollars and backslashes must survive too.
  it.each([
    'a$x^2$ $x^2$b $x^2$_',
    '$ x^2$',
    `$snake_case$ \${a^2}$ $x^2/y$ $a:x^2$`,
    tex`$C\a^2$`,
    '$x^2 元$',
    '$x^2 and more$',
    '$$\nplain\n$$',
    'https://a.io/$x^2$',
    tex`\(see below\) \([0-9]*\) \(.*\) \(a\|b\) s/\(a\)/\1/ a\ \(2\).jpg \(左边\) \\(a\\)`,
    tex`$\href{a}{b}$ $\def\aa{1}\aa$ $\nosuchcommand$`,
    `$x^2${'+1'.repeat(100)}$`,
  ])('leaves %j as it is', (content) => {
    expect(read(content)).toBe(content);
  });

  it('tries 32 formulas of a text, those between dollars first, and starts afresh with the next text', () => {
    // The unknown command uses up the first attempt although it is refused, 31 of the 40 formulas
    // take the rest, and the fence, judged later among the HTML steps, finds none left.
    const shown = read(`\`\`\`math\na+b\n\`\`\`\n$\\nosuchcommand$ ${formulas(40)}`);
    expect([count(shown, '«'), count(shown, '⟦')]).toEqual([31, 0]);
    expect(count(read(formulas(40)), '«')).toBe(32);
  });

  it('stops at the formula that overruns the text’s budget, however small the later ones are', () => {
    // All four blocks hold the same formula and cost the same. Two fit into 120,000 and the third
    // doesn't, which puts each above 40,000 and at most 60,000 characters of HTML.
    const large = `$$\n${'x^2+'.repeat(70)}1\n$$\n\n`;
    const shown = read(`${large.repeat(4)}$y^2$`);
    expect([count(shown, '⟦'), count(shown, '«')]).toEqual([2, 0]);
  });
});

describe('in a document', () => {
  it.each([
    ['$a/b$ and\n\n$$\nplain\n$$', '«a/b» and\n⟦plain⟧'],
    [tex`$\href{a}{b}$`, tex`$\href{a}{b}$`],
    ['> $$\n> \\frac{\n> $$', '$$\\frac{$$'],
  ])('every pair of dollars counts, within the same guards: %j', (content, expected) => {
    expect(read(content, true)).toBe(expected);
  });

  it('counts each formula once', () => {
    // A formula judged twice would use up two of the 32 attempts, and fewer would be shown.
    expect(count(read(formulas(40), true), '«')).toBe(32);
  });
});
