const MAX_LENGTH = 16_384;

/** Blanks, processing instructions and comments may stand before the root. */
const PROLOGUE = /\s+|<\?.*?\?>|<!--.*?-->/gsy;
const SVG_ROOT = /^<(?:[\w.-]+:)?svg[\s/>]/i;

/** A few lines of these, each used by the next, make billions of shapes. An entity could hide them. */
const REPEATING =
  /<!(?:doctype|entity)|<(?:[\w.-]+:)?(?:use|image|pattern|mask|filter|marker|clipPath|foreignObject|animate|set)(?![\w.-])/i;

export function isVector(source: string): boolean {
  return SVG_ROOT.test(source.replace(PROLOGUE, ''));
}

/** Whether an SVG takes no longer to draw than to read, as the letters of an avatar do. The page draws no other. */
export function isPlainVector(source: string): boolean {
  return source.length <= MAX_LENGTH && isVector(source) && !REPEATING.test(source);
}
