/** Loads the script of an outside service when it is first needed. */
import { parseUrl } from '@shared/util/url'

const loaded = new Map<string, Promise<void>>()

/** One element per address; after a failure the next call tries again. */
export function loadVendorScript(address: string, elementId?: string): Promise<void> {
  const running = loaded.get(address)
  if (running) return running
  const loading = new Promise<void>((resolve, reject) => {
    if (!isLoadable(address)) throw new Error(`Refused to load a script from ${address}`)
    const script = document.createElement('script')
    script.async = true
    script.src = address
    if (elementId) script.id = elementId
    script.addEventListener('load', () => resolve())
    script.addEventListener('error', () => {
      script.remove()
      loaded.delete(address)
      reject(new Error(`Could not load ${address}`))
    })
    document.head.append(script)
  })
  loaded.set(address, loading)
  return loading
}

/** Scripts run with the rights of the page, so they come over a safe line or from this machine. */
function isLoadable(address: string): boolean {
  const { protocol, hostname } = parseUrl(address) ?? {}
  return protocol === 'https:' || hostname === 'localhost' || hostname === '127.0.0.1'
}
