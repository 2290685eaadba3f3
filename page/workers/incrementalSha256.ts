// biome-ignore-all lint/style/noNonNullAssertion: the indices are in range by construction, and this is the hot loop

const BLOCK_BYTES = 64;
const LENGTH_BYTES = 8;

const PRIMES: number[] = [];
// Trial division by the primes found so far. The empty list lets 2 through, and a remainder of 0
// rules a number out.
for (let number = 2; PRIMES.length < 64; number++) if (PRIMES.every((prime) => number % prime)) PRIMES.push(number);

/** The standard's constants are the first 32 bits of the fractions of roots of the first primes. */
const fractionBits = (root: number) => (root % 1) * 2 ** 32;
/**
 * Storing into an Int32Array cuts off what is left of the fraction and wraps to signed: for 2 the
 * word is 0x6a09e667, for 3 it is 0xbb67ae85, held as a negative number.
 */
const INITIAL_STATE = Int32Array.from(PRIMES.slice(0, 8), (prime) => fractionBits(Math.sqrt(prime)));
const ROUND_CONSTANTS = Int32Array.from(PRIMES, (prime) => fractionBits(Math.cbrt(prime)));

const rotate = (word: number, bits: number) => (word >>> bits) | (word << (32 - bits));

/** SHA-256 (FIPS 180-4) of bytes that come piece by piece. The platform's own digest wants them all at once. */
export class IncrementalSha256 {
  /**
   * A copy, because the rounds add to it in place and the initial state is shared by all
   * instances.
   */
  readonly #state = INITIAL_STATE.slice();
  readonly #schedule = new Int32Array(64);
  /** The start of a block whose end has not come yet. */
  readonly #partial = new Uint8Array(BLOCK_BYTES);
  /**
   * Its remainder by 64 also tells how many bytes of `#partial` are valid.
   */
  #byteCount = 0;
  #finalised = false;

  update(bytes: Uint8Array): this {
    this.#requireOpen('update');
    // Must be read before the count grows. With 60 bytes held and 10 new ones, 4 complete the
    // block and 6 start the next.
    const held = this.#byteCount % BLOCK_BYTES;
    this.#byteCount += bytes.length;

    let rest = bytes;
    if (held > 0) {
      this.#partial.set(bytes.subarray(0, BLOCK_BYTES - held), held);
      // The block is still open, and the bytes have already been kept.
      if (held + bytes.length < BLOCK_BYTES) return this;
      this.#compress(this.#partial);
      rest = bytes.subarray(BLOCK_BYTES - held);
    }
    // Of 130 bytes, 128 are compressed straight from the input and 2 are copied, so the caller may
    // reuse its buffer afterwards.
    const whole = rest.length - (rest.length % BLOCK_BYTES);
    this.#compress(rest.subarray(0, whole));
    this.#partial.set(rest.subarray(whole));
    return this;
  }

  digest(): Uint8Array {
    this.#requireOpen('digest');
    // Fills up to a whole block with room for the marker byte and the length: after 55 bytes it
    // takes 9, making 64, and after 56 it takes 72, making 128.
    const padding = new Uint8Array(BLOCK_BYTES - ((this.#byteCount + LENGTH_BYTES) % BLOCK_BYTES) + LENGTH_BYTES);
    padding[0] = 0x80;
    // The length is in bits and big-endian. It has to be written before `update`, which adds the
    // padding to the count.
    new DataView(padding.buffer).setBigUint64(padding.length - LENGTH_BYTES, BigInt(this.#byteCount) * 8n);
    this.update(padding);
    // Set only now, since `update` would refuse the padding otherwise.
    this.#finalised = true;

    const digest = new DataView(new ArrayBuffer(this.#state.byteLength));
    // DataView writes big-endian by default, whatever the machine's own order.
    for (const [index, word] of this.#state.entries()) digest.setInt32(4 * index, word);
    return new Uint8Array(digest.buffer);
  }

  hex(): string {
    return Array.from(this.digest(), (byte) => byte.toString(16).padStart(2, '0')).join('');
  }

  reset(): void {
    // `#partial` needs no clearing: with a count of 0 none of its bytes is used before it is
    // overwritten.
    this.#state.set(INITIAL_STATE);
    this.#byteCount = 0;
    this.#finalised = false;
  }

  #requireOpen(operation: string): void {
    if (this.#finalised) throw new Error(`IncrementalSha256 已 finalize，请先 reset() 再 ${operation}`);
  }

  /** Takes whole blocks only. */
  #compress(blocks: Uint8Array): void {
    // The offset matters because `blocks` may be a view into the middle of a larger buffer.
    const view = new DataView(blocks.buffer, blocks.byteOffset, blocks.length);
    const schedule = this.#schedule;
    for (let offset = 0; offset < blocks.length; offset += BLOCK_BYTES) {
      for (let i = 0; i < 16; i++) schedule[i] = view.getInt32(offset + 4 * i);
      expand(schedule);
      runRounds(this.#state, schedule);
    }
  }
}

/**
 * Derives words 16 to 63 from the 16 of the block. They must be filled in ascending order, as each
 * builds on earlier ones.
 */
function expand(schedule: Int32Array): void {
  for (let i = 16; i < 64; i++) {
    const early = schedule[i - 15]!;
    const late = schedule[i - 2]!;
    const s0 = rotate(early, 7) ^ rotate(early, 18) ^ (early >>> 3);
    const s1 = rotate(late, 17) ^ rotate(late, 19) ^ (late >>> 10);
    // The sum of four words is exact as a double, and `| 0` then wraps it to 32 bits.
    schedule[i] = (schedule[i - 16]! + s0 + schedule[i - 7]! + s1) | 0;
  }
}

function runRounds(state: Int32Array, schedule: Int32Array): void {
  let a = state[0]!;
  let b = state[1]!;
  let c = state[2]!;
  let d = state[3]!;
  let e = state[4]!;
  let f = state[5]!;
  let g = state[6]!;
  let h = state[7]!;
  for (let i = 0; i < 64; i++) {
    const choice = (e & f) ^ (~e & g);
    const majority = (a & b) ^ (a & c) ^ (b & c);
    const t1 = (h + (rotate(e, 6) ^ rotate(e, 11) ^ rotate(e, 25)) + choice + ROUND_CONSTANTS[i]! + schedule[i]!) | 0;
    const t2 = ((rotate(a, 2) ^ rotate(a, 13) ^ rotate(a, 22)) + majority) | 0;
    // The words move along from the last to the first, so each is read before it is overwritten.
    // `t1` and `t2` are computed beforehand from the old values.
    h = g;
    g = f;
    f = e;
    e = (d + t1) | 0;
    d = c;
    c = b;
    b = a;
    a = (t1 + t2) | 0;
  }
  // The block's result is added to the state before it, and the Int32Array wraps the overflow.
  state[0]! += a;
  state[1]! += b;
  state[2]! += c;
  state[3]! += d;
  state[4]! += e;
  state[5]! += f;
  state[6]! += g;
  state[7]! += h;
}
