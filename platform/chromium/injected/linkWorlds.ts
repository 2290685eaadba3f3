type Callable = (...values: unknown[]) => unknown;

type Packed =
  | { kind: 'plain'; value: unknown }
  | { kind: 'list'; items: Packed[] }
  | { kind: 'record'; fields: [string, Packed][] }
  | { kind: 'function' | 'promise'; id: number };

type Outcome = { value: Packed } | { error: string };

type Note =
  | { kind: 'call'; id: number; values: Packed[] }
  | { kind: 'returned'; outcome: Outcome }
  | { kind: 'settled'; id: number; outcome: Outcome }
  | { kind: 'released'; id: number };

/**
 * One end of the link between a document's two script worlds, which share the DOM but no object. Both ends talk by
 * events on a detached element; these are delivered at once, so a call can return its value. The other end can call
 * only the functions that were handed to it: `entry`, and those in arguments and results. Returns the other's entry.
 */
export function linkWorlds<Entry>(
  carrier: EventTarget,
  side: 'page' | 'shell',
  entry: (value: never) => unknown,
): Entry {
  // Id 0 is the entry on both ends, so neither has to announce it. `lastId` is raised before use,
  // so the first function or promise handed over gets 1.
  const offered = new Map<number, Callable>([[0, entry as Callable]]);
  const offeredIds = new WeakMap<object, number>();
  const standIns = new Map<number, WeakRef<Callable>>();
  const promised = new Map<number, (outcome: Outcome) => void>();
  let lastId = 0;
  let returned: Outcome | undefined;

  const post = (detail: Note) => carrier.dispatchEvent(new CustomEvent(side === 'page' ? 'shell' : 'page', { detail }));
  const failure = (error: unknown): Outcome => ({ error: error instanceof Error ? error.message : String(error) });
  const collected = new FinalizationRegistry<number>((id) => {
    if (!standIns.get(id)?.deref() && standIns.delete(id)) post({ kind: 'released', id });
  });

  function pack(value: unknown): Packed {
    if (typeof value === 'function') {
      const id = offeredIds.get(value) ?? ++lastId;
      offeredIds.set(value, id);
      offered.set(id, value as Callable);
      return { kind: 'function', id };
    }
    if (value instanceof Promise) {
      const id = ++lastId;
      // Packing happens inside the chain, so a result that fails to pack settles the promise with
      // an error as well.
      void value
        .then((result) => ({ value: pack(result) }))
        .catch(failure)
        .then((outcome) => post({ kind: 'settled', id, outcome }));
      return { kind: 'promise', id };
    }
    if (Array.isArray(value)) return { kind: 'list', items: Array.from(value, pack) };
    const isBinary = value instanceof ArrayBuffer || ArrayBuffer.isView(value) || value instanceof Blob;
    if (typeof value !== 'object' || value === null || isBinary) return { kind: 'plain', value };
    return { kind: 'record', fields: Object.entries(value).map(([key, field]) => [key, pack(field)]) };
  }

  function unpack(packed: Packed): unknown {
    switch (packed.kind) {
      case 'plain':
        return packed.value;
      case 'list':
        return packed.items.map(unpack);
      case 'record':
        return Object.fromEntries(packed.fields.map(([key, field]) => [key, unpack(field)]));
      case 'function':
        return standInFor(packed.id);
      case 'promise':
        return new Promise<Outcome>((resolve) => promised.set(packed.id, resolve)).then(resultOf);
    }
  }

  // The default applies when no `returned` note came during the call.
  function resultOf(outcome: Outcome = { error: "A value can't cross the bridge" }): unknown {
    if ('error' in outcome) throw new Error(outcome.error);
    return unpack(outcome.value);
  }

  function standInFor(id: number): Callable {
    const known = standIns.get(id)?.deref();
    if (known) return known;
    const standIn: Callable = (...values) => {
      post({ kind: 'call', id, values: values.map(pack) });
      // The dispatch is over by now, so the answer is here. It is taken out before unpacking, or a
      // later call that gets no answer would read this one.
      const outcome = returned;
      returned = undefined;
      return resultOf(outcome);
    };
    standIns.set(id, new WeakRef(standIn));
    // The entry is left out, so it is never released.
    if (id !== 0) collected.register(standIn, id);
    return standIn;
  }

  function answer(id: number, values: Packed[]): Outcome {
    try {
      return { value: pack(offered.get(id)?.(...values.map(unpack))) };
    } catch (error) {
      return failure(error);
    }
  }

  carrier.addEventListener(side, (event) => {
    const note = (event as CustomEvent<Note | null>).detail;
    // This runs inside the caller's own dispatch. Calls may nest: an inner call takes its answer
    // before the outer one is posted.
    if (note?.kind === 'call') post({ kind: 'returned', outcome: answer(note.id, note.values) });
    if (note?.kind === 'returned') returned = note.outcome;
    if (note?.kind === 'released') offered.delete(note.id);
    if (note?.kind === 'settled') {
      promised.get(note.id)?.(note.outcome);
      promised.delete(note.id);
    }
  });
  return standInFor(0) as Entry;
}
