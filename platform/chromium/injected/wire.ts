/**
 * The functions of this folder run inside documents. They get there as source text, so each may use only its
 * arguments and the browser's globals: nothing imported and nothing else of its own file.
 */

export interface KeyCombination {
  /** As `KeyboardEvent.key`, in lower case. */
  key: string;
  ctrl: boolean;
  shift: boolean;
  alt: boolean;
}

export type MenuEntry = { command: number; label: string; hint: string; enabled: boolean } | 'separator';

export interface DocumentMenu {
  groups: { label: string; entries: MenuEntry[] }[];
  shortcuts: { command: number; keys: KeyCombination }[];
  /** For a right click on text. */
  textEntries: { command: number; label: string; needsSelection: boolean; needsField: boolean }[];
}

export type ToShell =
  | { kind: 'message'; channel: string; values: unknown[] }
  | { kind: 'request'; id: number; channel: string; values: unknown[] }
  | { kind: 'filePath'; id: number }
  | { kind: 'started' }
  | { kind: 'windowState'; focused: boolean }
  | { kind: 'newWindow'; address: string }
  | { kind: 'download'; address: string }
  | { kind: 'command'; command: number };

export type ToDocument =
  | { kind: 'event'; channel: string; payload: unknown }
  | { kind: 'reply'; id: number; value?: unknown; error?: string }
  | { kind: 'menu'; menu: DocumentMenu };

interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

export interface Wire<Outgoing, Incoming> {
  /** The pieces to send, in order. */
  write(message: Outgoing): string[];
  /** Gives a message once its last piece has come. */
  read(piece: string): Incoming | undefined;
}

/** Carries values as JSON, with what JSON would lose, in pieces that are small enough for the browser's pipe. */
export function createWire<Outgoing, Incoming>(base64: Base64): Wire<Outgoing, Incoming> {
  const PIECE_LENGTH = 4 * 1024 * 1024;
  type Packed = string | number | boolean | null | [kind: string, content?: unknown];

  function pack(value: unknown): Packed {
    if (typeof value === 'number') return Number.isFinite(value) ? value : ['number', String(value)];
    if (typeof value === 'string' || typeof value === 'boolean' || value === null) return value;
    if (value === undefined) return ['undefined'];
    if (typeof value !== 'object') throw new TypeError(`A ${typeof value} can't cross the bridge`);
    if (Array.isArray(value)) return ['list', Array.from(value, pack)];
    if (value instanceof ArrayBuffer) return pack(new Uint8Array(value));
    if (ArrayBuffer.isView(value)) {
      return ['bytes', base64.encode(new Uint8Array(value.buffer, value.byteOffset, value.byteLength))];
    }
    return ['record', Object.entries(value).map(([key, field]) => [key, pack(field)])];
  }

  function unpack(packed: Packed): unknown {
    if (!Array.isArray(packed)) return packed;
    const [kind, content] = packed;
    if (kind === 'number') return Number(content);
    if (kind === 'list') return (content as Packed[]).map(unpack);
    if (kind === 'bytes') return base64.decode(content as string);
    if (kind !== 'record') return undefined;
    return Object.fromEntries((content as [string, Packed][]).map(([key, field]) => [key, unpack(field)]));
  }

  let unfinished = '';
  return {
    write(message) {
      const text = JSON.stringify(pack(message));
      const pieces: string[] = [];
      for (let start = 0; start < text.length; ) {
        let end = start + PIECE_LENGTH;
        // Half a character would not survive the way.
        if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end += 1;
        pieces.push((end < text.length ? '+' : '.') + text.slice(start, end));
        start = end;
      }
      return pieces;
    },
    read(piece) {
      const text = unfinished + piece.slice(1);
      unfinished = piece.startsWith('+') ? text : '';
      return unfinished ? undefined : (unpack(JSON.parse(text)) as Incoming);
    },
  };
}
