/** The phone's system version and model, as headers of every request. */
import { isNativeFeatureSupported } from '../platform/featureSupport'
import { NATIVE_FEATURE } from '../platform/nativeFeatures'
import { isApp, PHONE_PLUGIN, phonePlugin } from '../platform/plugins'
import { hasDeviceIdentityConsent } from './identity'
import { answerInTime } from './probe'

/**
 * Counted from the moment a probe ends without a usable value, not from when it began.
 */
const BACK_OFF_MS = 30_000
/**
 * The lookahead caps the whole text at 64 characters. "17.4.1" passes, "17." and "17.4 beta"
 * don't.
 */
const OS_VERSION = /^(?=.{1,64}$)\d+(\.\d+)*$/
const MODEL = /^[A-Za-z0-9 ,._-]{1,64}$/

interface DeviceInfo {
  osVersion?: unknown
  model?: unknown
}

interface DeviceInfoPlugin {
  getInfo(): Promise<DeviceInfo>
}

export type DeviceInfoHeaders = Record<string, string>

/**
 * Holds a running probe as well as a finished one, so requests made at the same time share one
 * question. One usable header is enough to keep it.
 */
let probe: Promise<DeviceInfoHeaders> | null = null
let pluginBusy = false
let backOffEnd = 0

function toHeaders(info: DeviceInfo | null): DeviceInfoHeaders {
  const headers: DeviceInfoHeaders = {}
  if (typeof info?.osVersion === 'string' && OS_VERSION.test(info.osVersion)) {
    headers['X-OS-Version'] = info.osVersion
  }
  if (typeof info?.model === 'string' && MODEL.test(info.model)) headers['X-Device-Model'] = info.model
  return headers
}

/** Keeps the plugin marked as busy beyond our patience: it answers one question at a time. */
async function askPlugin(plugin: DeviceInfoPlugin): Promise<DeviceInfo> {
  pluginBusy = true
  try {
    return await plugin.getInfo()
  } finally {
    pluginBusy = false
  }
}

async function probeOnce(plugin: DeviceInfoPlugin): Promise<DeviceInfoHeaders> {
  const headers = toHeaders(await answerInTime(askPlugin(plugin)))
  // A timeout, a failure and two rejected values all end here. Clearing the probe allows another
  // attempt once the back-off is over.
  if (Object.keys(headers).length === 0) {
    probe = null
    backOffEnd = Date.now() + BACK_OFF_MS
  }
  return headers
}

export async function getDeviceInfoHeaders(): Promise<DeviceInfoHeaders> {
  // Consent is checked ahead of the kept probe, so headers stop as soon as consent is gone.
  if (!isApp() || !hasDeviceIdentityConsent()) return {}
  if (!isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_DEVICE_INFO)) return {}
  const plugin = phonePlugin<DeviceInfoPlugin>(PHONE_PLUGIN.device)
  if (!plugin) return {}
  if (probe) return probe
  // After a timeout the plugin may still be working on the old question, even when the 30 seconds
  // have passed.
  if (pluginBusy || Date.now() < backOffEnd) return {}
  probe = probeOnce(plugin)
  return probe
}
