import type { ElementContent, Nodes, Root } from 'hast';
import { common, createLowlight } from 'lowlight';
import { codeOf, languageOf } from './fencedCode';
import { htmlNodeText } from './htmlNodeText';
import { replaceNodes } from './steps';
import './highlight.css';

// Once for the page: registering the languages takes longer than colouring a block.
const lowlight = createLowlight(common);
lowlight.registerAlias({ json: 'json5' });

/** For one text. At worst a grammar's work grows with the square of the code's length. */
const MAX_WORK = 10_000 ** 2;

/** Colours the code blocks that name a known language. */
export const highlightPlugin = () => (tree: Root) => {
  let work = 0;
  replaceNodes<Nodes>(tree, (node) => {
    const code = node.type === 'element' ? codeOf(node) : undefined;
    if (!code) return undefined;
    const [language = ''] = languageOf(code).split(/\s/, 1);
    const text = htmlNodeText(code);
    if (lowlight.registered(language) && work + text.length ** 2 <= MAX_WORK) {
      work += text.length ** 2;
      code.children = lowlight.highlight(language, text).children as ElementContent[];
    }
    return [node];
  });
};
