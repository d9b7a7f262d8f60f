import { isComposing } from '@/kit'

/** Enter, unless it only confirms the characters of an input method. */
export const isEnter = (event: KeyboardEvent): boolean => event.key === 'Enter' && !isComposing(event)
