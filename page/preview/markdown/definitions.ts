import type { Stretch } from './stretches';

/** Characters that are copied in all: every section could cite the same huge definition. */
const MAX_COPIED = 1_000_000;

/** With its further lines, which are indented or go on with a word. */
const FOOTNOTE = /^ {0,3}\[(\^[^[\]]+)\]:.*(?:\n+(?: {2}|\t).*|\n\p{L}.*)*/gmu;
/** The address and the title may have lines of their own. */
const LINK =
  /^ {0,3}\[([^[\]]+)\]:(?:[ \t]*\n)?[ \t]*(?:<[^<>\n]*>|\S+)(?:(?:[ \t]+|[ \t]*\n[ \t]*)["'(].*["')])?[ \t]*$/gm;
const LABEL = /\[([^[\]]+)\]/g;

/** A section is parsed alone, so it is given the links and footnotes that it cites. They draw nothing where they stand. */
export function withDefinitions<Section extends { text: string }>(sections: Section[], document: Stretch[]): Section[] {
  const prose = document.flatMap(({ kind, text }) => (kind === 'prose' ? text : [])).join('\n');
  const found = [LINK, FOOTNOTE].flatMap((pattern) => [...prose.matchAll(pattern)].reverse());
  // Of two with one label the first counts.
  const definitions = new Map(found.map(([definition, label = '']) => [keyOf(label), definition]));
  let room = MAX_COPIED;

  return sections.map((section) => {
    const cited = labelsIn(section.text.replace(FOOTNOTE, '').replace(LINK, ''));
    const copied: string[] = [];
    for (const label of cited) {
      const definition = definitions.get(label) ?? '';
      room -= definition.length;
      if (room < 0) return section;
      if (definition) copied.push(definition);
      // A footnote may cite too. The loop comes to what is added here.
      for (const further of labelsIn(definition)) cited.add(further);
    }
    // Before the text, which may end in an open fence. A section never begins indented, so it goes on with none of them.
    return { ...section, text: [...copied, section.text].join('\n\n') };
  });
}

const labelsIn = (text: string) => new Set(Array.from(text.matchAll(LABEL), ([, label = '']) => keyOf(label)));

const keyOf = (label: string) => label.trim().replace(/\s+/g, ' ').toLowerCase();
