/*
 * Uploads recordings to a running service and checks through the status route whether a clone came
 * of them. One service is started for all tests; its world is reset before each, so no clone is
 * carried over.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { startService, type LocalService } from '../server'
import { wavFile } from '../sound'
import { clientOf, frame, type Envelope } from '../testing'

let service: LocalService
let client: ReturnType<typeof clientOf>
let token: string
beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(async () => {
  service.world.reset()
  // Signs in after the reset, so that the token belongs to the fresh world.
  token = await client.signIn()
})

const speech = wavFile(frame(8000), 24_000)

async function upload(file: Buffer): Promise<number> {
  const body = new FormData()
  body.append('audio', new Blob([new Uint8Array(file)]), 'sample.wav')
  const address = `${service.url}/api/voice-clone/create`
  // No content type is set here: fetch derives it from the form, with the boundary that the server
  // needs.
  const answer = await fetch(address, { method: 'POST', headers: { authorization: token }, body })
  return ((await answer.json()) as Envelope).code
}
const hasClone = async () =>
  (await client.call('GET', '/api/voice-clone/status', { token })).envelope.data.hasClone

// Silence is a well-formed file, so it gets as far as the loudness check and its own code. The
// shortened file still holds whole samples, but its header promises two bytes more.
it.each([
  ['silence', wavFile(frame(0), 24_000), 2012],
  ['another sample rate', wavFile(frame(8000), 48_000), 2013],
  ['a file that was cut off', speech.subarray(0, -2), 2013],
  ['sound without a header', frame(8000), 2013],
])('makes no clone from %s', async (_name, file, code) => {
  expect(await upload(file)).toBe(code)
  expect(await hasClone()).toBe(false)
})

it('keeps a clone until it is reset', async () => {
  expect(await upload(speech)).toBe(0)
  expect(await hasClone()).toBe(true)
  await client.call('POST', '/api/voice-clone/reset', { token, body: {} })
  expect(await hasClone()).toBe(false)
})
