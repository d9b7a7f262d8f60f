/** Safari has ended the composition by the time it reports the key that ended it. */
const COMPOSITION_KEY_CODE = 229

/** Enter, unless it only confirms the characters of an input method. */
export const isEnter = (event: KeyboardEvent): boolean =>
  event.key === 'Enter' && !event.isComposing && event.keyCode !== COMPOSITION_KEY_CODE
