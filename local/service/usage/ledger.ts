/**
 * What every task has consumed: one entry a task, which outlives its record. An entry names its user and
 * workspace, so a user's history and an organisation's reports are both selections from this one list.
 */
import type { LiveTask, TaskOwner } from '../live/task'
import { findMeeting, type Meeting } from '../records/meetings'
import { purseOf, type World } from '../world'

/** A call is interpreted in both directions. */
export const CALL_MULTIPLIER = 2

export interface UsageEntry {
  taskId: number
  owner: TaskOwner
  /** All of its time counts for the day on which it began. */
  startedAt: number
  rawSeconds: number
  multiplier: number
  modeCode: string
  scenarioCode?: string
}

/** What is left out selects everything. The range is in epoch ms, and `to` no longer belongs to it. */
export interface UsageSelection extends Partial<TaskOwner> {
  from?: number
  to?: number
}

const ledger = (world: World): Map<number, UsageEntry> => world.area('usage ledger', () => new Map())

/** Whole seconds, so that rows add up to their total and a row's own sum holds. */
export const deductedSeconds = ({ rawSeconds, multiplier }: UsageEntry): number =>
  Math.round(Math.round(rawSeconds) * multiplier)

export const totalSeconds = (entries: readonly UsageEntry[]): number =>
  entries.reduce((sum, entry) => sum + deductedSeconds(entry), 0)

type Charged = Pick<Meeting, 'id' | 'owner' | 'startedAt' | 'modeCode' | 'scenarioCode' | 'targets'>

/** Adds to a task's entry. Translating into several languages counts once for each. */
export function bookUsage(world: World, meeting: Charged, rawSeconds: number): UsageEntry {
  const { id: taskId, owner, startedAt, modeCode, scenarioCode, targets } = meeting
  const known = ledger(world).get(taskId)
  const languages = modeCode === 'multi_target' ? targets.length : 1
  const entry = {
    taskId,
    owner,
    startedAt,
    modeCode,
    scenarioCode,
    rawSeconds: (known?.rawSeconds ?? 0) + rawSeconds,
    multiplier: Math.max(known?.multiplier ?? 1, scenarioCode === 'call_link' ? CALL_MULTIPLIER : languages),
  }
  ledger(world).set(taskId, entry)
  return entry
}

/** Sound that a running task has heard: it is booked, and taken from its owner's time. */
export function chargeTask(world: World, task: LiveTask, seconds: number): void {
  const meeting = findMeeting(world, task.id)
  if (!meeting) return
  const { multiplier } = bookUsage(world, meeting, seconds)
  const purse = purseOf(task.owner.userId, task.owner.workspace)
  world.usedSeconds.set(purse, world.used(purse) + seconds * multiplier)
}

/** The newest first. */
export function selectUsage(world: World, selection: UsageSelection): UsageEntry[] {
  const { userId, workspace, from = 0, to = Infinity } = selection
  return [...ledger(world).values()]
    .filter(({ owner }) => userId === undefined || owner.userId === userId)
    .filter(({ owner }) => workspace === undefined || owner.workspace === workspace)
    .filter(({ startedAt }) => startedAt >= from && startedAt < to)
    .toSorted((a, b) => b.startedAt - a.startedAt || b.taskId - a.taskId)
}

export function removeUsage(world: World, selection: UsageSelection): void {
  for (const { taskId } of selectUsage(world, selection)) ledger(world).delete(taskId)
}

/** By YYYY-MM-DD in the time zone. Throws a RangeError for a zone that doesn't exist. */
export function groupByDay(entries: readonly UsageEntry[], timeZone: string): Map<string, UsageEntry[]> {
  // Swedish writes dates in just that form.
  const dates = new Intl.DateTimeFormat('sv-SE', { timeZone })
  const days = new Map<string, UsageEntry[]>()
  for (const entry of entries) {
    const date = dates.format(entry.startedAt)
    if (!days.has(date)) days.set(date, [])
    days.get(date)!.push(entry)
  }
  return days
}
