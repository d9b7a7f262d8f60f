/** Addresses that may be given to the shell's updater: the root directory of an update feed. */

const STORE_PAGES = [
  /^https:\/\/(apps|itunes)\.apple\.com\//i,
  /^https:\/\/play\.google\.com\/store\//i,
  /^https:\/\/(apps\.microsoft\.com|(www\.)?microsoft\.com\/([a-z-]+\/)?(p|store)\/)/i,
]

/** Longer ones are no addresses, and the patterns take seconds to say so. */
const MAX_ADDRESS_LENGTH = 2048

const PACKAGE_FILE = /\.(exe|yml|yaml|zip|dmg|blockmap|msi|pkg)$/i

/** The trimmed address, or null when it is no feed root on a secured connection. */
export function parseFeedRoot(address: string | null | undefined): string | null {
  const url = address?.trim() ?? ''
  if (url.length > MAX_ADDRESS_LENGTH) return null
  const path = url.replace(/[?#].*$/, '')
  const isFeedRoot =
    /^https:\/\//i.test(url) &&
    !STORE_PAGES.some((page) => page.test(url)) &&
    !PACKAGE_FILE.test(path.replace(/\/+$/, '')) &&
    path.endsWith('/')
  return isFeedRoot ? url : null
}
