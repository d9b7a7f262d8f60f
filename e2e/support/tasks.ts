import type { Route } from 'playwright-core'
import type { LocalService } from '../../local/service/server'
import type { Faults } from '../../local/service/faults'

export interface TaskRow {
  id: number
  state: string
  connected: boolean
  audioMs: number
  /** Sound that came while the task was not running. */
  strayAudioMs: number
}

/** What the service knows of its tasks, asked through its test endpoint. */
export async function listTasks(service: LocalService): Promise<TaskRow[]> {
  const answer = await fetch(`${service.url}/_local/tasks`)
  return ((await answer.json()) as { data: TaskRow[] }).data
}

export async function receivedSound(service: LocalService, id: number): Promise<Buffer> {
  return Buffer.from(await (await fetch(`${service.url}/_local/tasks/${id}/audio.wav`)).arrayBuffer())
}

export async function cause(service: LocalService, faults: Faults): Promise<void> {
  await fetch(`${service.url}/_local/faults`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(faults),
  })
}

/** For `page.route`: the service does what it was asked, and nobody here hears of it. */
export async function loseAnswer(route: Route): Promise<void> {
  await route.fetch()
  await route.abort()
}
