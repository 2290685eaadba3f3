import { utf8Length } from '@/framework/format/utf8Length';

const MAX_FIELD_BYTES = 4096;
const MAX_TOTAL_BYTES = 16_384;

export type CardInputs = Record<string, string>;

/** Every input goes out as text. The renderer has no value for an open choice, and NaN for an empty number. */
export function collectCardInputs(inputs: readonly { id?: string; value: unknown }[]): CardInputs {
  const textOf = (value: unknown) => (value == null || Number.isNaN(value) ? '' : String(value));
  return Object.fromEntries(inputs.flatMap(({ id, value }) => (id ? [[id, textOf(value)]] : [])));
}

/** Why the inputs can't be sent, if they can't. */
export function validateCardInputs(inputs: CardInputs): 'field-too-long' | 'total-too-large' | undefined {
  if (Object.values(inputs).some((value) => utf8Length(value) > MAX_FIELD_BYTES)) return 'field-too-long';
  const total = Object.entries(inputs).reduce((sum, [id, value]) => sum + utf8Length(id) + utf8Length(value), 0);
  return total > MAX_TOTAL_BYTES ? 'total-too-large' : undefined;
}
