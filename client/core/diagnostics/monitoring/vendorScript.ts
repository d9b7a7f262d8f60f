/** Loads the script of an outside service when it is first needed. */
import { withinTime } from '@shared/util/time'
import { parseUrl } from '@shared/util/url'

/** A firewall may swallow the request, and then nothing ever answers. */
const LOADS_WITHIN_MS = 20_000

const loaded = new Map<string, Promise<void>>()

/** One element per address; after a failure the next call tries again. */
export function loadVendorScript(address: string, elementId?: string): Promise<void> {
  const running = loaded.get(address)
  if (running) return running
  const loading = insert(address, elementId)
  loaded.set(address, loading)
  return loading
}

async function insert(address: string, elementId?: string): Promise<void> {
  if (!isLoadable(address)) throw new Error(`Refused to load a script from ${address}`)
  const script = document.createElement('script')
  script.async = true
  script.src = address
  if (elementId) script.id = elementId
  const arrival = new Promise((resolve, reject) => {
    script.addEventListener('load', resolve)
    script.addEventListener('error', reject)
  })
  document.head.append(script)
  try {
    await withinTime(LOADS_WITHIN_MS, arrival)
  } catch {
    script.remove()
    loaded.delete(address)
    throw new Error(`Could not load ${address}`)
  }
}

/** Scripts run with the rights of the page, so they come over a safe line or from this machine. */
function isLoadable(address: string): boolean {
  const { protocol, hostname } = parseUrl(address) ?? {}
  return protocol === 'https:' || hostname === 'localhost' || hostname === '127.0.0.1'
}
