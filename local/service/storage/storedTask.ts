import { LiveTask, type TaskOwner } from '../live/task'

/** What outlives the process of a task. Its sound and the client's messages don't. */
export const storedTask = (task: LiveTask) => ({
  id: task.id,
  owner: task.owner,
  start: task.start,
  model: task.model,
  diarizationEnabled: task.diarizationEnabled,
  chineseScript: task.chineseScript,
  startedAt: task.startedAt,
  endedAt: task.endedAt,
  audioMs: task.audioMs,
  sentences: task.transcript.sentences,
})

export type StoredTask = ReturnType<typeof storedTask>

/** An ended task hears nothing, so it has nothing to tell. */
const NO_LISTENER = { onResult: () => undefined, onSentence: () => undefined }

/** A task comes back ended, whatever it was doing: no connection outlives the process. */
export function restoredTask(stored: StoredTask): LiveTask {
  const { id, owner, start, diarizationEnabled, model, startedAt, audioMs } = stored
  const task = new LiveTask(id, owner, start, diarizationEnabled, model, NO_LISTENER)
  task.state = 'ended'
  task.startedAt = startedAt
  task.endedAt = stored.endedAt || startedAt + Math.round(audioMs)
  task.audioMs = audioMs
  task.chineseScript = stored.chineseScript
  task.transcript.restore(stored.sentences)
  return task
}

/** Stands in for a task whose file is lost: told that a task is missing, a client deletes its recording. */
export function emptyTask(id: number, owner: TaskOwner): LiveTask {
  const task = new LiveTask(id, owner, {}, false, '', NO_LISTENER)
  task.end()
  return task
}
