import { join } from 'node:path'
import { type Fields, fieldsOf, isRecord } from '@shared/util/record'
import { hasCode, isMissing, logFailure } from '../errors'
import { moveFile, readJson, whenReleased, writeJson } from './files'

const FILE = 'preferences.json'
const TEMPORARY_FILE = 'preferences.tmp'
const DAMAGED_FILE = 'preferences.damaged.json'

export interface RecordingPreferences {
  autoSaveEnabled: boolean
  /** Whether a running task is recorded; decided once, at its start. */
  taskDecisions?: Record<number, boolean>
  /** Tasks that are never recorded again. */
  deletedTasks?: number[]
  /** They were damaged, and nobody has been told. */
  wasReset?: true
}

const isDecisions = (value: unknown): value is Record<number, boolean> =>
  isRecord(value) && Object.values(value).every((decision) => typeof decision === 'boolean')

const isTaskList = (value: unknown): value is number[] =>
  Array.isArray(value) && value.every(Number.isSafeInteger)

const isSound = ({ autoSaveEnabled, taskDecisions, deletedTasks }: Fields): boolean =>
  typeof autoSaveEnabled === 'boolean' &&
  (taskDecisions === undefined || isDecisions(taskDecisions)) &&
  (!deletedTasks || isTaskList(deletedTasks))

/** A damaged file still gives the fields that are good, and the defaults for the others. */
export async function readPreferences(
  directory: string,
): Promise<{ stored: RecordingPreferences; isDamaged: boolean }> {
  const found = fieldsOf(
    await whenReleased(() => readJson(join(directory, FILE))).catch((error: unknown) => {
      if (isMissing(error)) return { autoSaveEnabled: false }
      // Nothing is known of the file then, and the defaults must not take its place.
      if (hasCode(error, 'EBUSY', 'EMFILE', 'ENFILE')) throw error
      logFailure('The preferences could not be read')(error)
      return null
    }),
  )
  const { autoSaveEnabled, taskDecisions, deletedTasks, wasReset } = found
  const stored = {
    ...found,
    autoSaveEnabled: autoSaveEnabled === true,
    taskDecisions: isDecisions(taskDecisions) ? taskDecisions : undefined,
    deletedTasks: isTaskList(deletedTasks) ? deletedTasks : undefined,
    wasReset: wasReset === true || undefined,
  }
  return { stored, isDamaged: !isSound(found) }
}

export const writePreferences = (directory: string, value: RecordingPreferences): Promise<void> =>
  writeJson(value, join(directory, TEMPORARY_FILE), join(directory, FILE))

/** The damaged file is kept under another name, and goes there only when the new one is written. */
export const replaceDamagedPreferences = (directory: string, value: RecordingPreferences): Promise<void> =>
  writeJson(value, join(directory, TEMPORARY_FILE), join(directory, FILE), async (temporary, final) => {
    await moveFile(final, join(directory, DAMAGED_FILE))
    await moveFile(temporary, final)
  })
