import { randomUUID } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { fieldsOf } from '@shared/util/record'

export interface AttributionDeviceRecord {
  deviceId: string
  /** The service has counted this installation. */
  firstOpenAccepted: boolean
}

export async function writeAppsFlyerDeviceRecord(
  file: string,
  record: AttributionDeviceRecord,
): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, JSON.stringify(record), { mode: 0o600 })
}

/** What a damaged file still tells is kept; a missing id is made and written at once. */
export async function readAppsFlyerDeviceRecord(file: string): Promise<AttributionDeviceRecord> {
  const stored = await readFile(file, 'utf8')
    .then((text) => fieldsOf(JSON.parse(text)))
    .catch(() => fieldsOf(null)) // the first run, or no JSON
  const firstOpenAccepted = stored.firstOpenAccepted === true
  const { deviceId } = stored
  if (typeof deviceId === 'string' && deviceId) return { deviceId, firstOpenAccepted }
  const record = { deviceId: randomUUID(), firstOpenAccepted }
  await writeAppsFlyerDeviceRecord(file, record)
  return record
}
