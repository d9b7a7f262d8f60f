import { join } from 'node:path'
import { type Fields, fieldsOf, isRecord } from '@shared/util/record'
import { isMissing, RecordingError } from '../errors'
import { readJson, writeJson } from './files'

const FILE = 'preferences.json'
const TEMPORARY_FILE = 'preferences.tmp'

export interface RecordingPreferences {
  autoSaveEnabled: boolean
  /** Whether a running task is recorded; decided once, at its start. */
  taskDecisions?: Record<number, boolean>
  /** Tasks that are never recorded again. */
  deletedTasks?: number[]
}

/** Checks the switch alone. */
export async function preference(directory: string): Promise<Fields & { autoSaveEnabled: boolean }> {
  const stored = await readJson(join(directory, FILE)).then(fieldsOf, (error: unknown): Fields => {
    if (isMissing(error)) return { autoSaveEnabled: false }
    throw error instanceof SyntaxError ? new RecordingError('Invalid recording preference') : error
  })
  const { autoSaveEnabled } = stored
  if (typeof autoSaveEnabled !== 'boolean') throw new RecordingError('Invalid recording preference')
  return { ...stored, autoSaveEnabled }
}

const isDecisions = (value: unknown): value is Record<number, boolean> =>
  isRecord(value) && Object.values(value).every((decision) => typeof decision === 'boolean')

const isTaskList = (value: unknown): value is number[] =>
  Array.isArray(value) && value.every(Number.isSafeInteger)

/** Checks all: writing over a damaged file would forget which tasks were deleted. */
export async function preferences(directory: string): Promise<RecordingPreferences> {
  const stored = await preference(directory)
  const { taskDecisions } = stored
  const deletedTasks = stored.deletedTasks || undefined
  if (
    (taskDecisions !== undefined && !isDecisions(taskDecisions)) ||
    (deletedTasks !== undefined && !isTaskList(deletedTasks))
  ) {
    throw new RecordingError('Invalid recording preference')
  }
  return { ...stored, taskDecisions, deletedTasks }
}

export const writePreferences = (directory: string, value: RecordingPreferences): Promise<void> =>
  writeJson(value, join(directory, TEMPORARY_FILE), join(directory, FILE))
