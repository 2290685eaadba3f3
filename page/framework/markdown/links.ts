import type { Element, Nodes, Root } from 'hast';
import { leavesPage } from '../format/security';
import { replaceNodes } from './steps';

/**
 * A link leads to the web or to a mail address, in a new window, or to a footnote of its own text. Any other is text.
 * It runs after the sanitiser, which puts `idPrefix` before the ids but not before the links to them.
 */
export const linkRulePlugin = (idPrefix: string) => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type !== 'element' || node.tagName !== 'a') return undefined;
    const href = String(node.properties.href ?? '');
    if (isFootnoteLink(node) && href.startsWith('#')) node.properties.href = `#${idPrefix}${href.slice(1)}`;
    else if (leavesPage(href)) Object.assign(node.properties, { target: '_blank', rel: ['noopener', 'noreferrer'] });
    else Object.assign(node, { tagName: 'span', properties: {} });
    return undefined;
  });

function isFootnoteLink({ properties }: Element): boolean {
  return 'dataFootnoteRef' in properties || 'dataFootnoteBackref' in properties;
}
