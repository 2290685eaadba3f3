/*
 * Turns an attachment into an editor node and the node into HTML and back. The node carries just
 * the id, name, type and preview address; the file is looked up by id when the compose is
 * captured.
 */
import { type JSONContent, Node } from '@tiptap/core';
import { t } from '@/framework/text/i18n';
import type { Attachment } from '../../contracts';

export function attachmentNodeOf({ id, file, previewUrl }: Attachment): JSONContent {
  return { type: 'attachment', attrs: { id, name: file.name, type: file.type, previewUrl } };
}

/**
 * `rendered: false` keeps the library from writing the attribute under its own name, since
 * `renderHTML` writes the `data-` form that is read here.
 */
const carriedAs = (attribute: string) => ({
  default: '',
  rendered: false,
  parseHTML: (element: HTMLElement) => element.getAttribute(attribute),
});

/** A pasted picture within the text. Its file lies in the attachment store, under the node's id. */
export const AttachmentNode = Node.create({
  name: 'attachment',
  group: 'inline',
  inline: true,
  atom: true,
  draggable: true,

  addAttributes: () => ({
    id: carriedAs('data-id'),
    name: carriedAs('data-name'),
    type: carriedAs('data-mime'),
    // Never read from HTML, which anybody may have written.
    previewUrl: { default: '', rendered: false, parseHTML: () => '' },
  }),

  parseHTML: () => [{ tag: 'span[data-type="attachment"]' }],

  renderHTML({ node: { attrs } }) {
    // The substitute name serves the face alone. `data-name` keeps the real, perhaps empty name,
    // so that parsing the HTML does not turn a translated label into a file name.
    const name = attrs.name || t('base.messageInput.attachment.unnamedFile');
    const identity = {
      'data-type': 'attachment',
      'data-id': attrs.id,
      'data-name': attrs.name,
      'data-mime': attrs.type,
    };
    const face = attrs.previewUrl ? ['img', { src: attrs.previewUrl, alt: name, draggable: 'false' }] : name;
    return ['span', { class: 'vz-composer__picture', ...identity }, face];
  },
});
