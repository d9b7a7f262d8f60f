/** The one record in which the configuration of this device is kept. */
import { isRecord } from '@shared/util/record'
import { readLocalText } from '../platform/localText'
import { type StoredRecord } from './storedFields'

export const STORAGE_KEY = 'rovuze_user_config'

/** The stored record, or null when there is none or it can't be read. */
export function readStoredConfig(): StoredRecord | null {
  try {
    const text = localStorage.getItem(STORAGE_KEY)
    if (text === null) return null
    const record: unknown = JSON.parse(text)
    if (isRecord(record)) return record
    console.warn('[UserConfig] the stored configuration is no record, starting with the defaults')
  } catch (error) {
    console.warn('[UserConfig] the stored configuration could not be loaded', error)
  }
  return null
}

export const readStoredText = (): string | null => readLocalText(STORAGE_KEY)

export const hasStoredConfig = (): boolean => readStoredText() !== null

/** Whether the text was written. The old record stays when it could not be. */
export function writeStoredConfig(text: string): boolean {
  try {
    localStorage.setItem(STORAGE_KEY, text)
    return true
  } catch (error) {
    console.warn('[UserConfig] the configuration could not be saved', error)
    return false
  }
}
