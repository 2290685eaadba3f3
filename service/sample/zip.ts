import { crc32 } from 'node:zlib';

const FIRST_OF_JANUARY_1980 = 0x21;

/** Numbers in little-endian order, each with its count of bytes. */
function fields(...values: [value: number, bytes: number][]): Buffer {
  return Buffer.concat(
    values.map(([value, bytes]) => {
      const field = Buffer.alloc(bytes);
      field.writeUIntLE(value, 0, bytes);
      return field;
    }),
  );
}

/** An archive of texts under ASCII names, stored as they are. */
export function encodeZip(texts: Record<string, string>): Buffer {
  const entries: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [path, text] of Object.entries(texts)) {
    const [name, data] = [Buffer.from(path), Buffer.from(text)];
    // The version needed; no flags, compression or time; the date; the sum; both sizes; the name and no extras.
    const facts = Buffer.concat([
      fields([20, 2], [0, 6], [FIRST_OF_JANUARY_1980, 2], [crc32(data), 4]),
      fields([data.length, 4], [data.length, 4], [name.length, 2], [0, 2]),
    ]);
    const entry = Buffer.concat([fields([0x04034b50, 4]), facts, name, data]);
    entries.push(entry);
    directory.push(Buffer.concat([fields([0x02014b50, 4], [20, 2]), facts, fields([0, 6], [0, 4], [offset, 4]), name]));
    offset += entry.length;
  }
  const listing = Buffer.concat(directory);
  const count = entries.length;
  const end = fields([0x06054b50, 4], [0, 4], [count, 2], [count, 2], [listing.length, 4], [offset, 4], [0, 2]);
  return Buffer.concat([...entries, listing, end]);
}
