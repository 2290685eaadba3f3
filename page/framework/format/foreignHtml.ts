// A browser's parser looks through all open elements at every tag, and opens formatting anew in every paragraph that
// follows. A megabyte of tags that are never closed would hold up the page for minutes. So the tags are paired here
// first: each is closed where it ends, and no more stand open at once than a real document needs.
import { writeRaisedAndLowered } from './raisedAndLowered';

/** Real mails nest up to 45 deep and have a few thousand tags. Beyond this the tags go and their text stays. */
const MAX_DEPTH = 100;
const MAX_TAGS = 100_000;

/** A comment, a tag, or what the parser takes for a comment. A tag is cut where an endless one would fill the stack. */
const TAG =
  /<!--(?:-?>|[\s\S]*?(?:--!?>|$))|<(?<end>\/?)(?<name>[a-z][^\s/>]*)(?<attributes>(?:[^>=]+|=\s*(?:"[^"]*"|'[^']*')?){0,9999})>?|<[!?/][^>]*>?/gi;
const ATTRIBUTE = /([^\s=/>"']+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+)))?/g;

const setOf = (names: string) => new Set(names.split(' '));

/** What stands in them is no HTML, or not for the reader. */
const SKIPPED = setOf('annotation annotation-xml iframe noembed noframes script style svg template title xmp');
/** The parser makes the document's own frame, reads formulas by other rules, and `plaintext` would swallow the end tags. */
const DROPPED = setOf('frame frameset head html math plaintext');
const VOID = setOf('area base basefont bgsound body br col embed hr img input link meta param source track wbr');
const BLOCKS = setOf(
  'address article aside blockquote center dd details dialog dir div dl dt fieldset figcaption figure footer form ' +
    'h1 h2 h3 h4 h5 h6 header hr li main menu nav ol p pre section summary table ul',
);
const CELLS = setOf('caption td th');
const TABLE_PARTS = setOf('caption table tbody td tfoot th thead tr');
const SECTIONS = setOf('tbody tfoot thead');

/** What a start tag ends that has no end tag, and the elements out of which it doesn't reach. */
const IMPLIED_ENDS: [starts: Set<string>, ended: Set<string>, within: Set<string>][] = [
  [BLOCKS, setOf('p'), setOf('button caption object table td th')],
  [setOf('li'), setOf('li'), setOf('ol table td th ul')],
  [setOf('dd dt'), setOf('dd dt'), setOf('dl table td th')],
  [CELLS, CELLS, setOf('table')],
  [setOf('tr'), setOf('tr'), setOf('table')],
  [SECTIONS, SECTIONS, setOf('table')],
];

/**
 * A stranger's HTML as a document of its own, which runs and fetches nothing, in a time that grows with its length
 * alone. Scripts, styles and vector pictures are left out. It is read for its text, which says what is raised or lowered.
 */
export function parseForeignHtml(html: string): Document {
  const parsed = new DOMParser().parseFromString(pairTags(html), 'text/html');
  writeRaisedAndLowered(parsed.body);
  return parsed;
}

function pairTags(html: string): string {
  const written = ['<body>'];
  const open: { name: string; hasEnded?: boolean }[] = [];

  function closeFrom(index: number) {
    while (open.length > index || open.at(-1)?.hasEnded) written.push(`</${open.pop()?.name}>`);
  }

  function start(name: string, attributes: string) {
    for (const [starts, ended, within] of IMPLIED_ENDS) {
      if (!starts.has(name)) continue;
      const index = open.findLastIndex((element) => ended.has(element.name) || within.has(element.name));
      if (ended.has(open[index]?.name ?? '')) closeFrom(index);
    }
    if (!VOID.has(name)) {
      if (open.length === MAX_DEPTH) return;
      open.push({ name });
    }
    written.push(`<${name}${attributesOf(attributes)}>`);
  }

  function end(name: string) {
    const index = open.findLastIndex((element) => element.name === name);
    const element = open[index];
    if (!element) {
      // The parser makes an element of either.
      if (name === 'p' || name === 'br') written.push(`<${name}>`);
      return;
    }
    const inside = open.slice(index + 1);
    // Nothing in a cell ends what stands around its table, and formatting ends after the block into which it reaches.
    if (!TABLE_PARTS.has(name) && inside.some((inner) => CELLS.has(inner.name))) return;
    if (!BLOCKS.has(name) && !TABLE_PARTS.has(name) && inside.some((inner) => BLOCKS.has(inner.name))) {
      element.hasEnded = true;
    } else closeFrom(index);
  }

  let [at, tags] = [0, 0];
  TAG.lastIndex = 0;
  for (let tag = TAG.exec(html); tag; tag = TAG.exec(html)) {
    written.push(escapeStart(html.slice(at, tag.index)));
    const { end: isEnd, name: typed = '', attributes = '' } = tag.groups ?? {};
    // What was cut off is no text.
    if (typed && !tag[0].endsWith('>')) TAG.lastIndex = html.indexOf('>', TAG.lastIndex) + 1 || html.length;
    const name = typed.toLowerCase();
    if (SKIPPED.has(name) && !isEnd && !attributes.endsWith('/')) TAG.lastIndex = endOf(name, html, TAG.lastIndex);
    else if (name && !SKIPPED.has(name) && !DROPPED.has(name) && ++tags < MAX_TAGS)
      isEnd ? end(name) : start(name, attributes);
    at = TAG.lastIndex;
  }
  written.push(escapeStart(html.slice(at)));
  closeFrom(0);
  return written.join('');
}

/** A new object for each name, since a search notes its place. */
function endOf(name: string, html: string, from: number): number {
  const end = new RegExp(`</${name}(?=[\\s/>])`, 'gi');
  end.lastIndex = from;
  return end.exec(html)?.index ?? html.length;
}

function attributesOf(text: string): string {
  return Array.from(text.matchAll(ATTRIBUTE), ([, name, double, single, bare]) => {
    return ` ${name}="${(double ?? single ?? bare ?? '').replaceAll('"', '&quot;')}"`;
  }).join('');
}

/** Where a comment has gone, a sign could become the start of a tag. */
function escapeStart(text: string): string {
  return text.replaceAll('<', '&lt;');
}
