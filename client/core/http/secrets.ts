import { AxiosHeaders, type AxiosResponse, type InternalAxiosRequestConfig } from 'axios'

const NEW_TOKEN = 'x-new-token'

/** Takes the refreshed token out of an answer. */
export function takeNewToken(response: AxiosResponse): string {
  const headers = AxiosHeaders.from(response.headers as AxiosHeaders)
  const token = headers.get(NEW_TOKEN)
  headers.delete(NEW_TOKEN)
  response.headers = headers
  return typeof token === 'string' ? token : ''
}

/**
 * What leaves the client may be logged as it is, so it keeps of its call only what names it: neither the
 * signature, nor the credential, nor a body that may hold a sign-in code.
 */
export function forgetCall(holder: { config?: InternalAxiosRequestConfig }): void {
  if (!holder.config) return
  const { url, method, baseURL, timeout, responseType } = holder.config
  holder.config = { url, method, baseURL, timeout, responseType, headers: new AxiosHeaders() }
}
