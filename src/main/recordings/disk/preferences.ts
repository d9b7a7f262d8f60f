import { rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { type Fields, fieldsOf, isRecord } from '@shared/util/record'
import { hasCode, isMissing, logFailure } from '../errors'
import { createDirectory, moveFile, readJson, whenReleased, writeJson } from './files'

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

const soundFieldsOf = ({
  autoSaveEnabled,
  taskDecisions,
  deletedTasks,
}: Fields): Partial<RecordingPreferences> => ({
  ...(typeof autoSaveEnabled === 'boolean' && { autoSaveEnabled }),
  ...(isDecisions(taskDecisions) && { taskDecisions }),
  ...(isTaskList(deletedTasks) && { deletedTasks }),
})

/** Beside the folder of all recordings, so that the choice to record outlasts it. */
const copyOf = (directory: string): string =>
  join(`${dirname(directory)}-preferences`, `${basename(directory)}.json`)

/** Null when there is no such file, and no fields when it is damaged. */
async function readFields(path: string): Promise<Fields | null> {
  try {
    return fieldsOf(await whenReleased(() => readJson(path)))
  } catch (error) {
    if (isMissing(error)) return null
    // Nothing is known of the file then, and the defaults must not take its place.
    if (hasCode(error, 'EBUSY', 'EMFILE', 'ENFILE')) throw error
    logFailure('The preferences could not be read')(error)
    return {}
  }
}

/** What is missing or damaged comes from the copy, and the defaults stand in where that has nothing either. */
export async function readPreferences(
  directory: string,
): Promise<{ stored: RecordingPreferences; isDamaged: boolean }> {
  const found = await readFields(join(directory, FILE))
  const isDamaged = found !== null && !isSound(found)
  const copy = found && !isDamaged ? null : await readFields(copyOf(directory))
  const stored: RecordingPreferences = {
    ...found,
    autoSaveEnabled: false,
    taskDecisions: undefined,
    deletedTasks: undefined,
    wasReset: [found, copy].some((fields) => fields?.wasReset === true) || undefined,
    ...soundFieldsOf(copy ?? {}),
    ...soundFieldsOf(found ?? {}),
  }
  if (isDamaged && !(copy && isSound(copy))) stored.wasReset = true
  return { stored, isDamaged }
}

/** An old copy could record somebody who has switched that off since, so one that can't be renewed goes. */
async function writeCopy(directory: string, value: RecordingPreferences): Promise<void> {
  const path = copyOf(directory)
  try {
    await createDirectory(dirname(path))
    await writeJson(value, `${path}.tmp`, path, rename)
  } catch (error) {
    logFailure('The preferences have no copy')(error)
    await rm(path, { force: true }).catch(logFailure('An old copy of the preferences is left'))
  }
}

async function write(
  directory: string,
  value: RecordingPreferences,
  move?: Parameters<typeof writeJson>[3],
): Promise<void> {
  await writeJson(value, join(directory, TEMPORARY_FILE), join(directory, FILE), move)
  await writeCopy(directory, value)
}

export const writePreferences = (directory: string, value: RecordingPreferences): Promise<void> =>
  write(directory, value)

/** The damaged file is kept under another name, and goes there only when the new one is written. */
export const replaceDamagedPreferences = (directory: string, value: RecordingPreferences): Promise<void> =>
  write(directory, value, async (temporary, final) => {
    await moveFile(final, join(directory, DAMAGED_FILE))
    await moveFile(temporary, final)
  })
