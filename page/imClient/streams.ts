import type { Message, StreamChunk } from './records';

/**
 * Adds to a streamed message what `later` holds beyond it. A message from a page has the text of all chunks up to
 * its own stream sequence already.
 */
export function addStreamChunks(streamed: Message, later: Message): void {
  const { clientMsgNo, streamSeq = 0, content } = later;
  const baseSeq = streamed.streamSeq ?? -1;
  const chunks: StreamChunk[] = [{ clientMsgNo, streamSeq, content }, ...(later.streams ?? [])];
  streamed.streams ??= [];
  for (const chunk of chunks) {
    const place = streamed.streams.findLastIndex((held) => held.streamSeq <= chunk.streamSeq);
    if (chunk.streamSeq <= baseSeq || streamed.streams[place]?.streamSeq === chunk.streamSeq) continue;
    streamed.streams.splice(place + 1, 0, chunk);
  }
  if (chunks.some((chunk) => chunk.streamSeq >= baseSeq)) streamed.streamFlag = later.streamFlag;
  streamed.revision++;
}
