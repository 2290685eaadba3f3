/**
 * Whether a key is the input method's own: Enter picks a candidate, Escape drops it. Safari ends the composition
 * before it reports the key, which is then known only by its code.
 */
export function belongsToInputMethod(event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>): boolean {
  return event.isComposing || event.keyCode === 229;
}
