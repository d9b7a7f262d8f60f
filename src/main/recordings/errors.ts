import type { RECORDING_LOW_SPACE } from '@shared/recordingStorage'
import { fieldsOf } from '@shared/util/record'

type Cause =
  | typeof RECORDING_LOW_SPACE
  | 'RECORDING_DELETED'
  | 'RECORDING_SIZE_LIMIT'
  | 'Cannot open recordings'
  | 'Invalid PCM'
  | 'Invalid task'
  | `Invalid WAV ${'format' | 'length'}`
  | `Invalid recording ${'directory' | 'file' | 'handle' | 'id' | 'ids' | 'preference' | 'scope' | 'version'}`
  | `Recording ${'access' | 'file' | 'scope' | 'session'} changed`
  | `Recording ${'export' | 'write' | 'storage operation'} failed`
  | `Recording failed: ${string}`
  | 'Recording active'
  | 'Recording already active'
  | 'Recording authorization revoked'
  | 'Recording helper unavailable'
  | 'Recording queue full'
  | 'Recording sample count mismatch'
  | 'Recording storage unavailable'
  | 'Recording truncated'
  | 'Recording unavailable'
  | 'Recording window closing'
  | 'Select a location outside the recording library'
  | 'Unsupported recording operation'

export class RecordingError extends Error {
  constructor(override readonly message: Cause) {
    super(message)
  }
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

export const isCausedBy = (error: unknown, cause: Cause): boolean => messageOf(error) === cause

export const hasCode = (error: unknown, ...codes: string[]): boolean =>
  codes.includes(String(fieldsOf(error).code))

export const isMissing = (error: unknown): boolean => hasCode(error, 'ENOENT')

/** Another program may have the file, or it is protected. Windows doesn't tell these apart. */
export const isHeld = (error: unknown): boolean => hasCode(error, 'EPERM', 'EACCES', 'EBUSY')

/** The disk or the system is at fault, not one file. */
export const storageUnavailable = (error: unknown): boolean =>
  hasCode(error, 'EIO', 'ENOSPC', 'EROFS', 'EMFILE', 'ENFILE')

/** For `catch`: a file that isn't there gives null. */
export function nullWhenMissing(error: unknown): null {
  if (isMissing(error)) return null
  throw error
}

/** For `catch`, where nobody waits for the work or the next step goes on without it. */
export const logFailure =
  (what: string) =>
  (error: unknown): void =>
    console.warn(`[recordings] ${what}:`, error)
