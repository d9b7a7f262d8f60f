/** Scripts that are written without spaces. */
const UNSPACED = /^(?:zh|cmn|yue|ja|th|lo|km|my)/i

/** What stands between two sentences of a language. */
export const getSentenceGap = (language: string): '' | ' ' => (UNSPACED.test(language) ? '' : ' ')
