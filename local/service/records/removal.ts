import type { LiveTask, TaskOwner } from '../live/task'
import type { World } from '../world'
import { allFolders } from './folders'
import { allGrants } from './grants'
import { isSameOwner, samplesOf } from './meetings'
import { allChanges, allEdits } from './record'
import { removeSummaries } from './summaries'

/** Ends a task from elsewhere; a client that still runs it is told why. */
export function endTask(task: LiveTask, reasonCode: string, msg: string): void {
  const isLive = task.state === 'running' || task.state === 'starting'
  task.end()
  if (isLive) task.connection?.post({ action: 'error', msg, reasonCode })
}

/** For a workspace that its user may no longer enter. */
export function endTasksOf(world: World, owner: TaskOwner): void {
  for (const task of world.tasks.values()) {
    if (isSameOwner(task.owner, owner)) endTask(task, 'task_already_completed', 'The task has already ended')
  }
}

export function removeRecord(world: World, id: number): void {
  const task = world.tasks.get(id)
  if (task) endTask(task, 'task_deleted', 'The task was deleted')
  for (const kept of [world.tasks, samplesOf(world), allChanges(world), allEdits(world)]) kept.delete(id)
  removeSummaries(world, id)
}

/** In every workspace, with their folders and what was shared with them. */
export function removeRecordsOf(world: World, userId: string): void {
  for (const { id, owner } of [...world.tasks.values(), ...samplesOf(world).values()]) {
    if (owner.userId === userId) removeRecord(world, id)
  }
  const [folders, grants] = [allFolders(world).byId, allGrants(world).byId]
  for (const [id, { owner }] of folders) if (owner.userId === userId) folders.delete(id)
  for (const [id, grant] of grants) if (grant.userId === userId) grants.delete(id)
}
