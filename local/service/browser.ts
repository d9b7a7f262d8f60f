/** What a browser tells of itself with every request. */
import type { Device } from './world'

/** Most browsers also name those that they resemble, so the first that fits counts. */
const BROWSERS: readonly [name: string, version: RegExp][] = [
  ['Edge', /\bEdg(?:A|iOS)?\/(\d+)/],
  ['Opera', /\bOPR\/(\d+)/],
  ['Samsung Internet', /\bSamsungBrowser\/(\d+)/],
  ['Firefox', /\b(?:Firefox|FxiOS)\/(\d+)/],
  ['Chrome', /\b(?:HeadlessChrome|Chrome|CriOS)\/(\d+)/],
  ['Safari', /\bVersion\/(\d+).*\bSafari\//],
]
const SYSTEMS: readonly [name: string, sign: RegExp][] = [
  ['iOS', /iPhone|iPad|iPod/],
  ['Android', /Android/],
  ['Windows', /Windows/],
  ['macOS', /Macintosh/],
  ['ChromeOS', /CrOS/],
  ['Linux', /Linux/],
]

export function browserOf(userAgent: string): Omit<Device, 'id'> {
  const osName = SYSTEMS.find(([, sign]) => sign.test(userAgent))?.[0] ?? ''
  const [clientName, version] = BROWSERS.find(([, sign]) => sign.test(userAgent)) ?? ['Web']
  return {
    name: osName ? `${clientName} on ${osName}` : clientName,
    osName,
    // Browsers report one that stopped counting years ago.
    osVersion: '',
    clientName,
    clientVersion: version?.exec(userAgent)?.[1] ?? '',
  }
}
