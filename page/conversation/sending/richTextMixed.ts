/*
 * Builds one rich text content from text and picture parts, and joins the mentions of its texts
 * into a single record whose offsets count through the whole message.
 */
import type { Mention } from '@/imClient/contents';
import {
  createRichTextContent,
  locateBlocks,
  makeTextBlock,
  type RichTextBlock,
  type RichTextContent,
} from '@/messages/text/richTextContent';
import type { RichTextPart } from '../composer/plan/buildPlan';

/** One message of texts and pictures. A picture that fails ends it all, so that the message is never sent in part. */
export async function buildRichTextMixed(
  parts: readonly RichTextPart[],
  uploadImage: (file: File) => Promise<RichTextBlock>,
): Promise<RichTextContent> {
  const blocks: RichTextBlock[] = [];
  // Each part gives exactly one block in the same order, which the lookup by index below depends
  // on. Pictures are therefore uploaded one after another.
  for (const part of parts) blocks.push('image' in part ? await uploadImage(part.image) : makeTextBlock(part.text));

  const mentions = locateBlocks(blocks).flatMap(({ index, offset }) => {
    const part = parts[index];
    return part && 'text' in part && part.mention ? [shifted(part.mention, offset)] : [];
  });
  return Object.assign(createRichTextContent(blocks), { mention: mentions.length > 0 ? merged(mentions) : undefined });
}

/**
 * Works on copies, so the part keeps its own offsets. An entity at 1 in a text that starts at 6
 * moves to 7.
 */
function shifted(mention: Mention, by: number): Mention {
  return { ...mention, entities: mention.entities?.map((entity) => ({ ...entity, offset: entity.offset + by })) };
}

/**
 * A flag holds when one text sets it. Uids ["a", "b"] and ["b"] become ["a", "b"], while entities
 * are all kept.
 */
function merged(mentions: readonly Mention[]): Mention {
  const uids = [...new Set(mentions.flatMap((mention) => mention.uids ?? []))];
  return {
    all: mentions.some(({ all }) => all),
    humans: mentions.some(({ humans }) => humans),
    ais: mentions.some(({ ais }) => ais),
    uids: uids.length > 0 ? uids : undefined,
    entities: mentions.flatMap(({ entities }) => entities ?? []),
  };
}
