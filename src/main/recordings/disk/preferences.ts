import { join } from 'node:path'
import { type Fields, fieldsOf, isRecord } from '@shared/util/record'
import { hasCode, isMissing, logFailure, RecordingError } from '../errors'
import { moveFile, readJson, whenReleased, writeJson } from './files'

const FILE = 'preferences.json'
const TEMPORARY_FILE = 'preferences.tmp'
const DAMAGED_FILE = 'preferences.damaged.json'

export interface RecordingPreferences {
  autoSaveEnabled: boolean
  /** Whether a running task is recorded; decided once, at its start. */
  taskDecisions?: Record<number, boolean>
  /** Tasks that are never recorded again. */
  deletedTasks?: number[] | null
  /** They were damaged, and nobody has been told. */
  wasReset?: true
}

const isDecisions = (value: unknown): boolean =>
  isRecord(value) && Object.values(value).every((decision) => typeof decision === 'boolean')

const isTaskList = (value: unknown): boolean => Array.isArray(value) && value.every(Number.isSafeInteger)

const isSound = (fields: Fields): fields is Fields & RecordingPreferences =>
  typeof fields.autoSaveEnabled === 'boolean' &&
  (fields.taskDecisions === undefined || isDecisions(fields.taskDecisions)) &&
  (!fields.deletedTasks || isTaskList(fields.deletedTasks))

export const writePreferences = (
  directory: string,
  value: RecordingPreferences,
  move?: Parameters<typeof writeJson>[3],
): Promise<void> => writeJson(value, join(directory, TEMPORARY_FILE), join(directory, FILE), move)

/** The damaged file is kept under another name, and goes there only when the new one is written. */
const replaceDamaged = (directory: string, value: RecordingPreferences): Promise<void> =>
  writePreferences(directory, value, async (temporary, final) => {
    await moveFile(final, join(directory, DAMAGED_FILE))
    await moveFile(temporary, final)
  })

/** Nobody is recorded who hasn't asked for it, so what is missing or damaged reads as off. */
export async function readPreferences(directory: string): Promise<RecordingPreferences> {
  try {
    const found = fieldsOf(await whenReleased(() => readJson(join(directory, FILE))))
    if (isSound(found)) return found
    throw new RecordingError('Invalid recording preference')
  } catch (error) {
    if (isMissing(error)) return { autoSaveEnabled: false }
    // Nothing is known of the file then, and the defaults must not take its place.
    if (hasCode(error, 'EBUSY', 'EMFILE', 'ENFILE')) throw error
    logFailure('The preferences are damaged')(error)
  }
  const stored: RecordingPreferences = { autoSaveEnabled: false, wasReset: true }
  await replaceDamaged(directory, stored).catch(logFailure('Damaged preferences could not be replaced'))
  return stored
}
