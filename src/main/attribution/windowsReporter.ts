/** The attribution service has no module for Windows: the shell posts signed events itself. */
import { createHmac, randomUUID } from 'node:crypto'
import { release } from 'node:os'
import type { AppsFlyerInitOptions } from '@shared/desktop/attribution'
import type { StartReporter } from './attribution'
import {
  type AttributionDeviceRecord,
  readAppsFlyerDeviceRecord,
  writeAppsFlyerDeviceRecord,
} from './deviceRecord'

const POST_LIMIT_MS = 8000
const ACCEPTED = 202

type EventType = 'first_open' | 'session' | 'inapp'

interface WindowsReporterOptions {
  origin: string
  recordFile: string
  appVersion: string
  fetch(address: string, request: RequestInit): Promise<Response>
}

async function postAppsFlyerEvent(
  { origin, appVersion, fetch }: WindowsReporterOptions,
  { devKey, appId }: AppsFlyerInitOptions,
  type: EventType,
  event: object,
): Promise<void> {
  const id = appId.replace(/^nativepc-/i, '')
  if (!/^[a-z0-9.-]+$/i.test(id)) throw new Error('Invalid AppsFlyer Native PC app ID')
  const body = JSON.stringify(event)
  const { status } = await fetch(`${origin}/v1.0/c2s/${type}/app/nativepc/${encodeURIComponent(id)}`, {
    method: 'POST',
    body,
    headers: {
      'Content-Type': 'application/json',
      Authorization: createHmac('sha256', devKey).update(body).digest('hex'),
      'User-Agent': `VavuzeZI Native PC/${appVersion} (${appId})`,
    },
    signal: AbortSignal.timeout(POST_LIMIT_MS),
  })
  if (status !== ACCEPTED) throw new Error(`AppsFlyer Native PC ${type} failed with HTTP ${status}`)
}

export function createWindowsReporter(options: WindowsReporterOptions): StartReporter {
  const { recordFile, appVersion } = options
  let known: AttributionDeviceRecord | undefined

  return async (configuration) => {
    const record = (known ??= await readAppsFlyerDeviceRecord(recordFile))
    let customerUserId: string | undefined

    const post = (type: EventType, more: object = {}): Promise<void> =>
      postAppsFlyerEvent(options, configuration, type, {
        device_ids: [{ type: 'custom', value: record.deviceId }],
        request_id: randomUUID(),
        device_os_version: release(),
        device_model: `Windows ${process.arch}`,
        limit_ad_tracking: false,
        app_version: appVersion,
        customer_user_id: customerUserId,
        ...more,
      })

    await post(record.firstOpenAccepted ? 'session' : 'first_open')
    if (!record.firstOpenAccepted) {
      record.firstOpenAccepted = true
      await writeAppsFlyerDeviceRecord(recordFile, record)
    }
    return {
      setCustomerUserId: (id) => (customerUserId = id),
      logEvent: (name, values) => post('inapp', { event_name: name, event_parameters: values }),
    }
  }
}
