/** The language that a viewer most likely wants to read: theirs, as the browser or phone names it. */
import { langMatches } from '@/realtime/catalogue'

/** Where devices and the service write a language differently. */
const SERVICE_CODES: Readonly<Record<string, string>> = { nb: 'no', nn: 'no', fil: 'tl', iw: 'he', in: 'id' }

export function findReaderLanguage(offered: readonly string[]): string | undefined {
  const [own] = navigator.languages.flatMap((tag) => {
    const language = tag.split('-', 1)[0]!
    return offered.find((code) => langMatches(code, SERVICE_CODES[language] ?? language)) ?? []
  })
  return own
}
