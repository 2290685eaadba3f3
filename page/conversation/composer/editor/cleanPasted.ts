import { Fragment, type Node, type Schema, Slice } from '@tiptap/pm/model';
import { textOf } from '@/imClient/contents';
import { withoutPiles } from '@/imClient/foreignJson';
import type { Subscriber } from '@/imClient/records';
import { RichTextFilePlaceholder, RichTextImagePlaceholder } from '@/messages/text/richTextContent';
import type { Attachment } from '../../contracts';
import { attachmentNodeOf } from '../parts/attachmentNode';
import { isImageFile } from '../parts/fileKinds';
import { isMentionOfMember } from '../text/memberInfos';

interface Known {
  members: readonly Subscriber[];
  copyPicture(id: string): Attachment | undefined;
}

/** One paragraph for each line, the blank ones too. */
export function sliceOfText(text: string, schema: Schema): Slice {
  const lines = text.split(/\r\n?|\n/).map((line) => schema.node('paragraph', null, line ? schema.text(line) : []));
  return new Slice(Fragment.from(lines), 1, 1);
}

/** Any web page can write the markup of a mention or an attachment. What this composer cannot vouch for is text. */
export function distrustPasted({ content }: Slice, known: Known): Slice {
  const cleanAll = (nodes: Fragment): Fragment => Fragment.fromArray(nodes.content.map(clean));

  function clean(node: Node): Node {
    const { schema, name: kind } = node.type;
    const attribute = (name: string) => textOf(node.attrs[name]);
    if (kind === 'mention') {
      const [id, label] = [attribute('id'), attribute('label')];
      return isMentionOfMember(id, label, known.members) ? node.type.create({ id, label }) : schema.text(`@${label}`);
    }
    if (kind === 'attachment') {
      const own = known.copyPicture(attribute('id'));
      if (own) return schema.nodeFromJSON(attachmentNodeOf(own));
      const isImage = isImageFile({ name: attribute('name'), type: attribute('type') });
      return schema.text(isImage ? RichTextImagePlaceholder : RichTextFilePlaceholder);
    }
    if (node.isText) return schema.text(withoutPiles(textOf(node.text)), node.marks);
    return node.isLeaf ? node : node.copy(cleanAll(node.content));
  }

  // Open at both ends, or a line that was copied whole would not join the line that it is pasted into.
  return Slice.maxOpen(cleanAll(content));
}
