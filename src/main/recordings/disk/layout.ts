/** What the folders and files of the library are called. Nothing else from outside gets into a path. */
import { createHash } from 'node:crypto'
import { fieldsOf } from '@shared/util/record'
import { RecordingError } from '../errors'

const ENVIRONMENTS = ['local', 'dev', 'test', 'production']
const ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** In the order of removal: the index goes last, so that a deletion that was cut short is found again. */
export const FILE_ENDINGS = [
  '.wav',
  '.m4a',
  '.partial.m4a',
  '.peaks',
  '.peaks.tmp',
  '.damaged.json',
  '.json.tmp',
  '.json',
] as const

export type FileEnding = (typeof FILE_ENDINGS)[number]

export const isRecordingId = (id: unknown): id is string => typeof id === 'string' && ID.test(id)

export const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

/** The id of a user or of a task. */
export const isServiceId = (value: unknown): value is number => isCount(value) && value > 0

/** The name of the folder of one user's library. */
export function recordingScopeKey(scope: unknown, environment: string): string {
  const { userId, region } = fieldsOf(scope)
  if (
    !isServiceId(userId) ||
    (region !== 'cn' && region !== 'global') ||
    !ENVIRONMENTS.includes(environment)
  ) {
    throw new RecordingError('Invalid recording scope')
  }
  return createHash('sha256').update(`${environment}:${region}:${userId}`).digest('hex')
}

/** The id of the recording that a file is the record or the sound of. */
export function idOfRecordingFile(name: string): string | null {
  const [, id] = /^(.+)\.(?:json|wav|m4a)$/.exec(name) ?? []
  return isRecordingId(id) ? id : null
}
