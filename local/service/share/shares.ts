/** The share of a presentation. Its status follows its task, and is brought up to date when somebody looks. */
import { randomInt } from 'node:crypto'
import type { SpeechShareStatus } from '../../../src/shared/service/share'
import type { StopTaskOptions } from '../../../src/shared/service/task'
import type { Connection } from '../live/connection'
import type { LiveTask } from '../live/task'
import { allGrants, grantRecord } from '../records/grants'
import type { World } from '../world'

/** Without the characters that people mistake for one another. */
const CODE_CHARACTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const CODE_LENGTH = 12

export interface Share {
  code: string
  taskId: number
  viewerPeak: number
  /** Everybody who has watched, by user id, with the language that they read last. */
  audience: Map<string, string>
  /** Since when the presenter has been away; 0 while they are there. */
  suspendedAt: number
  /** When the record is ready; 0 until the share ends. */
  closesAt: number
  closeReason?: 'host_ended' | 'suspend_timeout'
}

export const allShares = (world: World): Map<string, Share> => world.area('shares', () => new Map())

export const shareOfTask = (world: World, taskId: number): Share | undefined =>
  [...allShares(world).values()].findLast((share) => share.taskId === taskId)

export function openShare(world: World, task: LiveTask): Share {
  const known = shareOfTask(world, task.id)
  if (known && !known.closesAt) return known
  const code = Array.from({ length: CODE_LENGTH }, () => CODE_CHARACTERS[randomInt(CODE_CHARACTERS.length)])
  const share: Share = {
    code: code.join(''),
    taskId: task.id,
    viewerPeak: 0,
    audience: new Map(),
    suspendedAt: 0,
    closesAt: 0,
  }
  allShares(world).set(share.code, share)
  return share
}

/** A share that timed out closes at once and leaves no record to its audience. */
export function endShare(world: World, share: Share, reason: Share['closeReason']): void {
  if (share.closesAt) return
  share.closeReason = reason
  share.closesAt = Date.now()
  if (reason !== 'host_ended') return
  share.closesAt += world.settings.shareFinalizingMs
  for (const [userId, lang] of share.audience) grantRecord(world, share.taskId, userId, lang)
}

/** The presenter ends the task, and says whether the audience may keep its transcript. */
export function stopPresenting(world: World, task: LiveTask, options: StopTaskOptions | undefined): void {
  if (options?.shareTranscriptWithParticipants === false) allGrants(world).withdrawnTaskIds.add(task.id)
  const share = shareOfTask(world, task.id)
  if (share) endShare(world, share, 'host_ended')
}

export const suspensionEnd = (world: World, share: Share): number =>
  share.suspendedAt + world.settings.shareSuspendMs

/** Whoever presents sends sound, and at least a ping every few seconds. A dead line reports no end. */
const SILENT_AFTER_MS = 10_000
const heardAt = new WeakMap<Connection, number>()

function isHeard(connection: Connection): boolean {
  if (!heardAt.has(connection)) {
    const note = (): void => void heardAt.set(connection, Date.now())
    note()
    connection.socket.on('message', note)
  }
  return Date.now() - heardAt.get(connection)! < SILENT_AFTER_MS
}

export function updateStatus(world: World, share: Share): SpeechShareStatus {
  const task = world.tasks.get(share.taskId)
  if (!task || task.state === 'ended') endShare(world, share, 'host_ended')
  if (!task || share.closesAt) return Date.now() < share.closesAt ? 'finalizing' : 'closed'
  if (task.connection && task.state !== 'paused' && isHeard(task.connection)) {
    share.suspendedAt = 0
    return task.state === 'running' ? 'active' : 'waiting'
  }
  share.suspendedAt ||= Date.now()
  if (Date.now() < suspensionEnd(world, share)) return 'suspended'
  endShare(world, share, 'suspend_timeout')
  task.end()
  return 'closed'
}

export const hasEnded = (status: SpeechShareStatus): boolean => status === 'finalizing' || status === 'closed'
