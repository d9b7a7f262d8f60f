/** The test-harness flag: given in the page's address, and kept for the tab. */
import { readTabText, removeTabText, writeTabMark } from './localText'

const QUERY_NAME = 'harness'
const TAB_KEY = '__rovuze_harness_mode__'
const ON = ['1', 'true', 'yes', 'on']
const OFF = ['0', 'false', 'no', 'off']

/**
 * Null means that the address gives no usable answer, which differs from a clear no.
 */
function flagInAddress(): boolean | null {
  if (typeof window === 'undefined') return null
  const value = new URLSearchParams(window.location.search).get(QUERY_NAME)?.toLowerCase() ?? ''
  if (ON.includes(value)) return true
  return OFF.includes(value) ? false : null
}

export function initHarnessMode(): void {
  const flag = flagInAddress()
  // An unknown or absent value leaves the tab's mark as it was.
  if (flag === true) writeTabMark(TAB_KEY, 'true')
  if (flag === false) removeTabText(TAB_KEY)
}

/**
 * Only null falls through to the tab, so `harness=off` wins over a stored `true`.
 */
export const isHarnessMode = (): boolean =>
  flagInAddress() ?? (typeof window !== 'undefined' && readTabText(TAB_KEY) === 'true')
