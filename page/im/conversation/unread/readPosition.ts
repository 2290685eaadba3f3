/**
 * How far the user has read, and from that how much is unread. Each step of the sequence is one message, less those
 * that don't count, such as the user's own and a person's in another space.
 */
export class ReadPosition {
  #seq = 0;
  /** Only those after the position are kept. */
  readonly #uncounted = new Set<number>();

  get seq(): number {
    return this.#seq;
  }

  /** Reading never takes the position back. */
  raise(seq: number): void {
    if (!(seq > this.#seq)) return;
    this.#seq = seq;
    for (const passed of this.#uncounted) if (passed <= seq) this.#uncounted.delete(passed);
  }

  /** Corrects a position that was only estimated. */
  rewind(seq: number): void {
    this.#seq = Math.min(this.#seq, seq);
  }

  skip(seq: number): void {
    if (seq > this.#seq) this.#uncounted.add(seq);
  }

  unreadUpTo(lastSeq: number): number {
    let unread = lastSeq - this.#seq;
    for (const seq of this.#uncounted) if (seq <= lastSeq) unread--;
    return Math.max(0, unread);
  }

  /** Moves on so that no more than `unread` messages are left up to `lastSeq`. */
  leaveUnread(unread: number, lastSeq: number): void {
    let seq = lastSeq;
    for (let left = unread; left > 0 && seq > this.#seq; seq--) if (!this.#uncounted.has(seq)) left--;
    this.raise(seq);
  }
}
