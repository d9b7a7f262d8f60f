/** Chinese as this client writes it down. Cantonese counts as a language of its own. */
const CHINESE = /^(?:zh(?:[-_].*)?|zhhans|zhhant|cmn(?:[-_].*)?)$/i

export const isChineseLang = (code: string | null | undefined): boolean => CHINESE.test((code ?? '').trim())
