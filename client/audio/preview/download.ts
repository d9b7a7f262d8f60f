/** Fetches a sample as the base64 text that the phone's player takes. */
import { phonePlugin } from '@/core/platform'

/**
 * Applies to connecting and to reading separately, and only to the native request; the fetch ends
 * by its signal instead.
 */
const LIMIT_MS = 10_000
/** More arguments than this would overflow the stack. */
const SLICE_BYTES = 32_768

interface NativeHttp {
  get(request: {
    url: string
    responseType: 'arraybuffer'
    connectTimeout: number
    readTimeout: number
  }): Promise<{ status: number; data: unknown }>
}

/**
 * Slices are joined before btoa encodes them, so their size need not be a multiple of three.
 * 70,000 bytes are read as 32,768, 32,768 and 4,464; an empty array gives an empty string.
 */
export function bytesToBase64(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += SLICE_BYTES) {
    text += String.fromCharCode(...bytes.subarray(at, at + SLICE_BYTES))
  }
  return btoa(text)
}

export async function downloadPreview(url: string, signal: AbortSignal): Promise<string> {
  // Relative, blob and data addresses go to fetch, as does everything when the plugin is absent.
  const http = /^https?:\/\//i.test(url) ? phonePlugin<NativeHttp>('CapacitorHttp') : null
  if (http) {
    const { status, data } = await http.get({
      url,
      responseType: 'arraybuffer',
      connectTimeout: LIMIT_MS,
      readTimeout: LIMIT_MS,
    })
    // The native answer is already base64 text, so it is returned unconverted; any other status or
    // type falls through to the error below.
    if (status >= 200 && status < 300 && typeof data === 'string') return data
  } else {
    const response = await fetch(url, { signal })
    if (response.ok) return bytesToBase64(new Uint8Array(await response.arrayBuffer()))
  }
  throw new Error('preview_download_failed')
}
