export type CardField = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** The fields of each input, by its id. A choice has one for each answer. */
export type CardFields = ReadonlyMap<string, readonly CardField[]>;

/** Writes what an input said into the same one of a newer drawing, unless that asks for something else by now. */
export function copyInput(from: readonly CardField[] = [], to: readonly CardField[] = []): void {
  const [[earlier], [field]] = [from, to];
  if (!earlier || !field || earlier.type !== field.type) return;
  if (isChoice(field)) {
    const chosen = new Set(from.filter((each) => isChoice(each) && each.checked).map(({ value }) => value));
    if (field.type === 'radio' && !to.some(({ value }) => chosen.has(value))) return;
    for (const each of to) if (isChoice(each)) each.checked = chosen.has(each.value);
  } else {
    const isOffered =
      !(field instanceof HTMLSelectElement) || [...field.options].some((o) => o.value === earlier.value);
    if (!isOffered) return;
    field.value = earlier.value;
  }
  // The renderer listens to one or the other, depending on the kind of input.
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** Where in a drawing the user is writing. */
export interface Caret {
  id: string;
  type: string;
  value: string;
  /** Only a text has one, and a field of another kind mustn't be given it. */
  selection?: [start: number, end: number];
}

export function findCaret(fields: CardFields): Caret | undefined {
  for (const [id, all] of fields) {
    const field = all.find((each) => each === document.activeElement);
    if (!field) continue;
    const { type, value } = field;
    const [start, end] = 'selectionStart' in field ? [field.selectionStart, field.selectionEnd] : [null, null];
    return { id, type, value, selection: start === null || end === null ? undefined : [start, end] };
  }
  return undefined;
}

/** False if there is no such field any more. */
export function putCaret({ id, type, value, selection }: Caret, fields: CardFields): boolean {
  const all = fields.get(id)?.filter((field) => field.type === type) ?? [];
  const field = all.find((each) => each.value === value) ?? all[0];
  field?.focus({ preventScroll: true });
  if (selection && field && 'setSelectionRange' in field) field.setSelectionRange(...selection);
  return field !== undefined;
}

function isChoice(field: CardField): field is HTMLInputElement {
  return field.type === 'radio' || field.type === 'checkbox';
}
