const COMPOSING_KEY_CODE = 229

/** The key belongs to an input method. Safari ends the composition first, and tells only by the key's code. */
export const isComposing = (event: KeyboardEvent): boolean =>
  event.isComposing || event.keyCode === COMPOSING_KEY_CODE
