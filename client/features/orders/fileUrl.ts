import { parseUrl } from '@shared/util/url'
import { getCurrentApiBaseUrl } from '@/core/region'

/** Https without credentials. A service that itself speaks plain http, as a local one does, may link to itself. */
export function isSafeInvoiceFileUrl(address: string | undefined): address is string {
  const url = parseUrl(address)
  if (!url || url.username || url.password) return false
  if (url.protocol === 'https:') return true
  return url.protocol === 'http:' && url.origin === parseUrl(getCurrentApiBaseUrl())?.origin
}
