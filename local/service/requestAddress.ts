import type { IncomingMessage } from 'node:http'

/** The address that a request asks for; null when it is none, or its path can't be decoded (`/100%`). */
export function requestAddress(request: IncomingMessage): URL | null {
  try {
    const address = new URL(request.url ?? '/', 'http://localhost')
    decodeURIComponent(address.pathname)
    return address
  } catch {
    return null
  }
}
