/*
 * Takes one visitor through a whole task and then reads the recorded sound back from the service.
 * The recording carries a time code, which the test turns into gaps between neighbouring pieces,
 * so that lost, doubled or swapped sound shows up as a number.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { endTask, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { PIECE_SECONDS, readTimeCode } from './support/timeCodedSound'

let stage: Stage
let visitor: Visitor
beforeAll(async () => {
  stage = await openStage()
  visitor = await openVisitor(stage)
})
afterAll(async () => {
  await visitor?.close()
  await stage?.close()
})

interface TaskRow {
  id: number
  state: string
  audioMs: number
}

async function tasks(): Promise<TaskRow[]> {
  const answer = await fetch(`${stage.service.url}/_local/tasks`)
  return ((await answer.json()) as { data: TaskRow[] }).data
}

it('carries a whole task: sign in, speak, read, pause, resume, end', async () => {
  const { page } = visitor
  await page.goto(stage.client.url)
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  await readUntil(page, 0, '各位早上好')

  await page.getByRole('button', { name: 'Pause Translation' }).click()
  await page.getByRole('button', { name: 'Resume Translation' }).click()
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
  await endTask(page)
  expect(await page.getByRole('log').first().textContent()).toContain('Good morning, everyone')

  const [task] = await tasks()
  expect(task).toMatchObject({ state: 'ended' })
  const wav = await fetch(`${stage.service.url}/_local/tasks/${task!.id}/audio.wav`)
  const times = readTimeCode(Buffer.from(await wav.arrayBuffer()))
  // A gap is the distance between two pieces less the length of one, so unbroken sound gives 0.
  // With pieces of one second, the times 3, 4, 9 give 0 and 4. The first piece has no predecessor,
  // and pairs with an unreadable time are left out.
  const jumps = times.flatMap((time, index) => {
    const before = times[index - 1]
    return before != null && time !== null ? [time - before - PIECE_SECONDS] : []
  })
  // The pause is the one place where the sound may leap forward; nothing is doubled or out of order.
  const leaps = jumps.filter((jump) => Math.abs(jump) > PIECE_SECONDS / 4)
  expect(leaps.length).toBeLessThanOrEqual(1)
  // A piece sent twice would give a gap of minus one whole piece, well below this bound of a
  // quarter.
  expect(Math.min(...jumps)).toBeGreaterThan(-PIECE_SECONDS / 4)
  expect(visitor.problems).toEqual([])
})
