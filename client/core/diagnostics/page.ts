/** What diagnostics read of the page and its clocks; the defaults also serve where there is no page. */
import { reportableText } from './values'

export const isPageOnline = (): boolean => typeof navigator === 'undefined' || navigator.onLine !== false

export const pageVisibility = (): string =>
  typeof document === 'undefined' ? 'unknown' : document.visibilityState

export const reportableRoutePath = (): string =>
  typeof location === 'undefined' ? '' : reportableText(location.pathname)

export const monotonicNow = (): number | null =>
  typeof performance === 'undefined' ? null : performance.now()

export function randomBase36(length: number, random: () => number = Math.random): string {
  let text = ''
  while (text.length < length) text += Math.floor(random() * 36).toString(36)
  return text
}
