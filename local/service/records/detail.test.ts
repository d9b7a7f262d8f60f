/*
 * Checks what can be done with a finished record: summaries over a socket, export, edits and
 * speaker profiles. Before each test the world is reset, Ada signs in again and gets a new record
 * of twelve paragraphs, whose number the helpers use by default. `startSummary` asks for a German
 * summary on a fresh socket, and `storedSummary` reads back what was kept of it.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type LocalService, startService } from '../server'
import { clientOf, Line } from '../testing'
import { samplesOf } from './meetings'
import { seedRecords } from './samples'

const ADA = 'ada@example.com'
let service: LocalService
let client: ReturnType<typeof clientOf>
let token: string
let taskId: number

beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(async () => {
  service.world.reset()
  token = await client.signIn(ADA)
  taskId = seedRecords(service.world, { target: ADA, library: 'long', paragraphs: 12 })[0]!
})

async function startSummary(as = token, id = taskId): Promise<Line> {
  const line = new Line(`${service.wsUrl}/api/ws/gpt?token=${as}`)
  await line.opened
  line.say('start', { taskId: id, lang: 'de' })
  return line
}
const storedSummary = async () =>
  (await client.call('GET', `/api/trans_task_analysis/getByLang?taskId=${taskId}&tgtLang=de`, { token }))
    .envelope.data

it('stores a summary once it is finished, and not one that was stopped', async () => {
  // Holds the summary up halfway, so that the stop reaches it while it is unfinished, however fast
  // the service is.
  await client.ask({ answer: { to: 'summary_midway', omit: true } })
  const line = await startSummary()
  await line.hears('ai_result')
  line.say('stop')
  await line.hears('stop_response', ({ status }) => status === 'idle')
  expect(await storedSummary()).toBeNull()

  // Drops what is left of the fault, which would hold up the second run too. The same socket is
  // used again after the stop.
  service.world.socketFaults.length = 0
  line.say('start', { taskId, lang: 'de' })
  await line.hears('finish')
  // The message just before `finish` carries the whole text, and that is what must have been
  // stored.
  const { text } = line.heard.at(-2)!.data
  expect(text).toMatch(/^## Kernpunkte\n\n- Speaker \d: .*Mittwoch/s)
  expect(await storedSummary()).toMatchObject({ aiResult: text })
})

it('summarises and exports nothing of another account, and refuses a record that says too little', async () => {
  const other = await client.signIn('eve@example.com')
  expect(await (await startSummary(other)).hears('error')).toMatchObject({ reasonCode: 'task_deleted' })
  const body = { content: 'original', format: 'md' }
  const { response } = await client.call('POST', `/api/trans_task/${taskId}/export`, { token: other, body })
  expect(response.status).toBe(404)

  // Replaces all twelve paragraphs with two letters each: 24 characters, below the 50 that a
  // summary needs.
  const paragraphEdits = Array.from({ length: 12 }, (_, paragraphOrder) => ({
    paragraphOrder,
    sourceText: 'Hm',
  }))
  await client.call('POST', `/api/trans_task/${taskId}/paragraph/confirm`, {
    token,
    body: { paragraphEdits, sourceEdits: [], targetEdits: [], speakerProfileEdits: [] },
  })
  expect(await (await startSummary()).hears('error')).toMatchObject({ data: { params: { minChars: 50 } } })
})

// Relies on the third record of this library having no name. 14:05 UTC is 23:05 in Tokyo, hence 11
// PM.
it('calls a record that nobody named by its time, as the caller’s clock shows it', async () => {
  const id = seedRecords(service.world, { target: ADA, library: 'dozen' })[2]!
  samplesOf(service.world).get(id)!.startedAt = Date.UTC(2026, 2, 9, 14, 5)
  const { response } = await client.call('POST', `/api/trans_task/${id}/export`, {
    token,
    headers: { 'x-timezone': 'Asia/Tokyo', 'accept-language': 'en-US' },
    body: { content: 'original', format: 'md' },
  })
  // `\s` also matches the narrow space that some versions of the formatter put before PM. Slashes
  // and the colon are replaced in the file name.
  expect(decodeURIComponent(response.headers.get('content-disposition')!)).toMatch(
    /''03\.09\.2026, 11_05\sPM\.md$/,
  )
})

it('takes a list of speaker profiles', async () => {
  // The body is a list, which the type of the client's `body` doesn't allow for, hence the cast.
  const body = [{ transTaskId: taskId, speakerId: '1', alias: 'Ada', color: '#112233' }]
  await client.call('POST', '/api/trans_task_speaker_profile/batch_save', { token, body: body as never })
  const { envelope } = await client.call('GET', `/api/trans_task_speaker_profile/list/${taskId}`, { token })
  expect(envelope.data).toMatchObject(body)
})
