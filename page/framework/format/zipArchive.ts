import { Inflate } from 'fflate';
import { joinBytes } from './joinBytes';

/** One file of an archive. What the archive says of its unpacked size is not believed. */
export interface ZipEntry {
  path: string;
  method: number;
  packedSize: number;
  headerOffset: number;
}

const END_SIZE = 22;
const LONGEST_COMMENT = 0xffff;
const FILE_HEADER_SIZE = 46;
const LOCAL_HEADER_SIZE = 30;

const FILE_HEADER = 0x02014b50;
const END_HEADER = 0x06054b50;
/** Stands for an offset that lies elsewhere, in an archive for more than 4 GB. */
const ZIP64 = 0xffffffff;

const STORED = 0;
const DEFLATED = 8;

/** The files of an archive, in its order. Fails when it holds more records than that, or isn't an archive. */
export function readZipDirectory(archive: Uint8Array, maxRecords: number): ZipEntry[] {
  const view = viewOf(archive);
  const end = findEnd(view);
  const start = end === undefined ? ZIP64 : view.getUint32(end + 16, true);
  if (end === undefined || start >= end) throw new Error('not a readable archive');

  const entries: ZipEntry[] = [];
  let records = 0;
  for (let at = start; at + FILE_HEADER_SIZE <= end && view.getUint32(at, true) === FILE_HEADER; ) {
    if (++records > maxRecords) throw new Error(`more than ${maxRecords} records`);
    const nameLength = view.getUint16(at + 28, true);
    const nameStart = at + FILE_HEADER_SIZE;
    // Some programs of Windows write its own paths.
    const path = new TextDecoder().decode(archive.subarray(nameStart, nameStart + nameLength)).replaceAll('\\', '/');
    if (!path.endsWith('/')) {
      entries.push({
        path,
        method: view.getUint16(at + 10, true),
        packedSize: view.getUint32(at + 20, true),
        headerOffset: view.getUint32(at + 42, true),
      });
    }
    at = nameStart + nameLength + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  return entries;
}

/** The last record of an archive. Only a comment follows it. */
function findEnd(view: DataView): number | undefined {
  const last = view.byteLength - END_SIZE;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--) {
    if (view.getUint32(at, true) === END_HEADER) return at;
  }
  return undefined;
}

/** So much packed data unpacks to a few megabytes at most before the size is checked again. */
const SLICE = 4096;

/** The file's content. Undefined when it is longer than that; then no more was unpacked than it takes to see it. */
export function inflateCapped(archive: Uint8Array, entry: ZipEntry, maxBytes: number): Uint8Array | undefined {
  const packed = packedData(archive, entry);
  if (entry.method === STORED) return packed.length <= maxBytes ? packed : undefined;
  if (entry.method !== DEFLATED) throw new Error(`unknown method ${entry.method}`);

  const chunks: Uint8Array[] = [];
  let size = 0;
  const inflate = new Inflate((chunk) => {
    chunks.push(chunk);
    size += chunk.length;
  });
  for (let at = 0; at < packed.length && size <= maxBytes; at += SLICE) {
    inflate.push(packed.subarray(at, at + SLICE), at + SLICE >= packed.length);
  }
  return size <= maxBytes ? joinBytes(chunks) : undefined;
}

function packedData(archive: Uint8Array, { headerOffset, packedSize }: ZipEntry): Uint8Array {
  const view = viewOf(archive);
  const names = view.getUint16(headerOffset + 26, true) + view.getUint16(headerOffset + 28, true);
  const start = headerOffset + LOCAL_HEADER_SIZE + names;
  return archive.subarray(start, start + packedSize);
}

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) => new DataView(buffer, byteOffset, byteLength);
