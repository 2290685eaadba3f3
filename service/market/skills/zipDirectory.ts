import { inflateRawSync } from 'node:zlib';

const END_SIGNATURE = Buffer.from('PK\x05\x06', 'latin1');
const END_LENGTH = 22;
const ENTRY_SIGNATURE = 0x02014b50;
const ENTRY_LENGTH = 46;
const LOCAL_LENGTH = 30;
const UTF8_FLAG = 0x800;
const DEFLATED = 8;
const SYMBOLIC_LINK = 0xa;

export interface ZipEntry {
  /** With slashes, also where a program has written backslashes. */
  path: string;
  /** Unpacked, as the archive claims. */
  size: number;
  isLink: boolean;
  packedSize: number;
  isDeflated: boolean;
  offset: number;
}

/** What the archive says it holds, without unpacking any of it. Throws for what is no archive. */
export function readZipDirectory(zip: Buffer): ZipEntry[] {
  const end = zip.lastIndexOf(END_SIGNATURE, zip.length - END_LENGTH);
  if (end < 0) throw new Error('no archive');
  const entries: ZipEntry[] = [];
  for (let at = zip.readUInt32LE(end + 16); at < end; ) {
    if (zip.readUInt32LE(at) !== ENTRY_SIGNATURE) throw new Error('broken directory');
    const nameEnd = at + ENTRY_LENGTH + zip.readUInt16LE(at + 28);
    const name = zip.toString(zip.readUInt16LE(at + 8) & UTF8_FLAG ? 'utf8' : 'latin1', at + ENTRY_LENGTH, nameEnd);
    entries.push({
      path: name.replaceAll('\\', '/'),
      size: zip.readUInt32LE(at + 24),
      isLink: zip.readUInt32LE(at + 38) >>> 28 === SYMBOLIC_LINK,
      packedSize: zip.readUInt32LE(at + 20),
      isDeflated: zip.readUInt16LE(at + 10) === DEFLATED,
      offset: zip.readUInt32LE(at + 42),
    });
    at = nameEnd + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32);
  }
  return entries;
}

/** Throws when the entry holds more than `maxBytes`, whatever size it claims. */
export function unpack(zip: Buffer, { offset, packedSize, isDeflated }: ZipEntry, maxBytes: number): Buffer {
  const start = offset + LOCAL_LENGTH + zip.readUInt16LE(offset + 26) + zip.readUInt16LE(offset + 28);
  const packed = zip.subarray(start, start + packedSize);
  if (isDeflated) return inflateRawSync(packed, { maxOutputLength: maxBytes });
  if (packed.length > maxBytes) throw new Error('too large');
  return packed;
}
