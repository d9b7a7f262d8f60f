/** The attribution service's web SDK: a command entry that takes calls before its script has arrived. */
import { loadVendorScript } from '../diagnostics/monitoring/vendorScript'

const PRODUCT = 'pba'
const SCRIPT_ID = 'rovuze-appsflyer-web-sdk'

interface CommandEntry {
  (...command: unknown[]): void
  q?: unknown[][]
  id?: Record<string, { webAppId: string }>
  plugins?: Record<string, unknown>
}

declare global {
  interface Window {
    AF?: CommandEntry
  }
}

function createEntry(): CommandEntry {
  // Puts the moment of the call in front, so a command given before the script runs waits in `q`
  // as [time, 'pba', command, value].
  const entry: CommandEntry = (...command) => {
    ;(entry.q ??= []).push([Date.now(), ...command])
  }
  return entry
}

export function loadWebSdk({ webAppId, webSdkUrl }: { webAppId: string; webSdkUrl: string }): boolean {
  if (!webAppId) return false
  // An entry that is already on the window is kept, since a new one would drop the commands
  // waiting in its queue.
  const entry = (window.AF ??= createEntry())
  entry.id = { ...entry.id, [PRODUCT]: { webAppId } }
  entry.plugins ??= {}
  const address = `${webSdkUrl}?st=${PRODUCT}&af_id=${encodeURIComponent(webAppId)}`
  // Nobody waits for the script: `true` means that loading was begun, and a failed load is just
  // logged.
  loadVendorScript(address, SCRIPT_ID).catch((error: unknown) =>
    console.warn('[AppsFlyer] The web SDK did not arrive:', error),
  )
  return true
}

/** False while the SDK's entry is missing. */
export function commandWebSdk(command: string, value: unknown): boolean {
  window.AF?.(PRODUCT, command, value)
  return window.AF !== undefined
}
