/** The code that names a presentation, as people type it and as links carry it. */
import { parseUrl } from '@shared/util/url'

export const SPEECH_SHARE_CODE_PATTERN = /^[A-Za-z0-9_-]{3,64}$/

const CODE_IN_LINK = /(?:^|\/)speech-share\/([^/?#]+)/i

/** The code in a viewer's link or path; null for anything else, a bare room ID too. */
export function parseSpeechShareCode(given: string): string | null {
  const text = given.trim()
  const code = (CODE_IN_LINK.exec(text) ?? CODE_IN_LINK.exec(parseUrl(text)?.pathname ?? ''))?.[1]
  if (!code) return null
  try {
    return decodeURIComponent(code)
  } catch {
    return code // its percent signs are no escapes
  }
}
