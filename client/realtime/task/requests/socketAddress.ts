/** Where the task's socket lives. The address carries the access token: it is never logged. */
export interface SocketAddress {
  /** Complete address of a presentation's owner; empty otherwise. */
  completeUrl: string
  base: string
  endpoint: string
  token: string | null
  locale: string
  accountId: number | string | null
}

export function buildSocketUrl(address: SocketAddress): string {
  const url = address.completeUrl || address.base + address.endpoint
  const query = `token=${address.token ?? ''}&lang=${address.locale}`
  const workspace = address.accountId === null ? '' : `&enterpriseAccountId=${address.accountId}`
  return `${url}${url.includes('?') ? '&' : '?'}${query}${workspace}`
}
