import type { ElementContent, Nodes, Root } from 'hast';
import { common, createLowlight } from 'lowlight';
import { codeOf, languageOf } from './fencedCode';
import { htmlNodeText } from './htmlNodeText';
import { replaceNodes } from './steps';
import './highlight.css';

// Once for the page: registering the languages takes longer than colouring a block.
const lowlight = createLowlight(common);
lowlight.registerAlias({ json: 'json5' });

/** Colours the code blocks that name a known language. */
export const highlightPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) => {
    const code = node.type === 'element' ? codeOf(node) : undefined;
    if (!code) return undefined;
    const language = languageOf(code);
    if (lowlight.registered(language)) {
      code.children = lowlight.highlight(language, htmlNodeText(code)).children as ElementContent[];
    }
    return [node];
  });
