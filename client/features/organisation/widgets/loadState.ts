/** What a tab tells its cards and tables about the data that it loads for them. */
export type LoadState = 'loading' | 'ready' | 'error'

/** Search fields wait this long after the last keystroke. */
export const SEARCH_DELAY_MS = 300
