/** Which record a screen means, and which of two titles of it is the newer. */
import type { TransTask } from '@shared/service/records'
import { parseRecordTime } from './recordTime'

export type RecordLocator =
  | { accessType: 'owned_task'; taskId: number }
  | { accessType: 'shared_record'; grantId: number }

export const ownedLocator = (taskId: number): RecordLocator => ({ accessType: 'owned_task', taskId })
export const sharedLocator = (grantId: number): RecordLocator => ({ accessType: 'shared_record', grantId })

export const isSameRecord = (one: RecordLocator, other: RecordLocator): boolean =>
  one.accessType === 'owned_task'
    ? other.accessType === 'owned_task' && one.taskId === other.taskId
    : other.accessType === 'shared_record' && one.grantId === other.grantId

export interface RecordTitleState {
  locator: RecordLocator
  name: string
  useCustomName: boolean
  startTime: number
  /** Counts the title changes that this window has made or heard of. */
  revision: number
}

export const titleStateOf = (
  locator: RecordLocator,
  record: Pick<TransTask, 'name' | 'useCustomName' | 'startTime' | 'createTime'>,
  revision: number,
): RecordTitleState => ({
  locator,
  name: record.name ?? '',
  useCustomName: record.useCustomName === true,
  startTime: record.startTime || parseRecordTime(record.createTime) || 0,
  revision,
})

/** `threshold` is the revision that was held when `incoming` was asked for. */
export function mergeTitleRevision(
  held: RecordTitleState | null,
  incoming: RecordTitleState,
  threshold: number,
): RecordTitleState {
  if (!held) return incoming
  const { name, useCustomName, revision } = held
  return revision > threshold
    ? { ...incoming, name, useCustomName, revision }
    : { ...incoming, revision: Math.max(revision, incoming.revision) }
}

/** Paragraphs survive a list's answer, and a custom title yields only to a newer custom title. */
export function mergeTaskRecord(held: TransTask | undefined, incoming: TransTask): TransTask {
  const merged = { ...held, ...incoming, paragraphList: incoming.paragraphList ?? held?.paragraphList ?? [] }
  if (!held?.useCustomName || !held.name) return merged
  const [heldAt, incomingAt] = [parseRecordTime(held.updateTime), parseRecordTime(incoming.updateTime)]
  const isStale = heldAt !== null && incomingAt !== null && incomingAt <= heldAt
  return isStale || !incoming.useCustomName ? { ...merged, name: held.name, useCustomName: true } : merged
}
