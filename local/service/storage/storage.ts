/** Keeps the world in a folder: a file for the accounts, one for each task and one for each area's key. */
import { createHash } from 'node:crypto'
import * as v from 'valibot'
import type { World } from '../world'
import { StoredFiles } from './files'
import { emptyTask, restoredTask, storedTask, type StoredTask } from './storedTask'

const SAVE_INTERVAL_MS = 500
/** However much there is to compare, saving takes no more than one part in so many of the time. */
const IDLE_FACTOR = 20

const ACCOUNTS = 'accounts'
const TASK = 'task-'
const AREA = 'area-'

/** The files are our own: these checks tell a damaged one, not every wrong field. */
const entry = <T>() => v.custom<T>((value) => typeof value === 'object' && value !== null)
type EntryOf<T> = T extends Map<string, infer Value> ? Value : never

const Owner = v.object({ userId: v.string(), workspace: v.nullable(v.string()) })
const Accounts = v.object({
  users: v.map(v.string(), entry<EntryOf<World['users']>>()),
  sessions: v.map(v.string(), entry<EntryOf<World['sessions']>>()),
  revokedSessions: v.set(v.string()),
  retiredTokens: v.set(v.string()),
  usedSeconds: v.map(v.string(), v.number()),
  nextTaskId: v.number(),
  taskOwners: v.map(v.number(), Owner),
})
const Task = v.looseObject({ id: v.number(), owner: Owner, startedAt: v.number(), audioMs: v.number() })
const Area = v.object({ key: v.string(), value: v.unknown() })

/** Keys may hold anything, so the name is a readable part and a hash. */
function areaFile(key: string): string {
  const hash = createHash('sha256').update(key).digest('hex').slice(0, 12)
  return `${AREA}${key.replace(/[^a-z\d]+/gi, '-').slice(0, 60)}-${hash}`
}

function filesOf(world: World): Map<string, unknown> {
  const { users, sessions, revokedSessions, retiredTokens, usedSeconds, nextTaskId } = world
  const files = new Map<string, unknown>()
  const taskOwners = new Map([...world.tasks].map(([id, task]) => [id, task.owner]))
  for (const [id, task] of world.tasks) files.set(TASK + id, storedTask(task))
  files.set(ACCOUNTS, {
    users,
    sessions,
    revokedSessions,
    retiredTokens,
    usedSeconds,
    nextTaskId,
    taskOwners,
  })
  for (const [key, value] of world.areas) files.set(areaFile(key), { key, value })
  return files
}

function restore(world: World, files: StoredFiles): void {
  const tasks: World['tasks'] = new Map()
  const take = (name: string, stored: unknown): void => {
    if (name === ACCOUNTS) {
      const { taskOwners, ...accounts } = v.parse(Accounts, stored)
      Object.assign(world, accounts)
      for (const [id, owner] of taskOwners) if (!tasks.has(id)) tasks.set(id, emptyTask(id, owner))
    } else if (name.startsWith(TASK)) {
      tasks.set(v.parse(Task, stored).id, restoredTask(stored as StoredTask))
    } else {
      const { key, value } = v.parse(Area, stored)
      world.areas.set(key, value)
    }
  }
  for (const name of files.names()) files.read(name, (stored) => take(name, stored))
  // Lists rely on the order in which the tasks began.
  world.tasks = new Map([...tasks].toSorted(([a], [b]) => a - b))
  for (const id of tasks.keys()) world.nextTaskId = Math.max(world.nextTaskId, id + 1)
}

/**
 * Fills the world from the folder and keeps it there until the returned function is called or the process
 * exits. It looks for changes by itself, so that no call, socket or timer has to report its own.
 */
export function storeWorld(world: World, folder: string): () => void {
  const files = new StoredFiles(folder)
  restore(world, files)
  const save = (): void => files.keep(filesOf(world))
  world.saveNow = save

  let timer = setTimeout(saveAndWait, SAVE_INTERVAL_MS).unref()
  function saveAndWait(): void {
    const before = process.cpuUsage()
    save()
    const busyMs = process.cpuUsage(before).user / 1000
    timer = setTimeout(saveAndWait, Math.max(SAVE_INTERVAL_MS, busyMs * IDLE_FACTOR)).unref()
  }

  function stop(): void {
    clearTimeout(timer)
    process.off('exit', stop)
    for (const task of world.tasks.values()) task.end()
    save()
  }
  process.on('exit', stop)
  return stop
}
