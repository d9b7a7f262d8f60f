/*
 * Starts the real service and talks to it over HTTP and sockets, as a client would. One service,
 * on any free port and without a folder to store in, is shared by the tests, and its world is
 * reset before each of them. What a test signs in, seeds or records therefore has to be set up
 * within that test. The tests touch `service.world` directly just to seed records and to compare
 * settings.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { seedRecords } from './records/samples'
import { startService, type LocalService } from './server'
import { clientOf, frame, Line } from './testing'

let service: LocalService
let client: ReturnType<typeof clientOf>
beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(() => service.world.reset())

const PAIR = { modeCode: 'pair', transLangList: ['en-zh', 'zh-en'] }

it('hears speech, says nothing to silence, and keeps every sample', async () => {
  const line = await client.begin(await client.signIn(), PAIR)
  // Lengths are in milliseconds and a frame lasts 128 of them: 20 silent frames, 30 loud ones and
  // 6 silent ones make 56.
  line.sound(20 * 128, 0)
  line.sound(30 * 128)
  line.sound(6 * 128, 0)
  line.say('stop')
  expect(await line.closed).toBe(1000)

  const results = line.heard.filter(({ action }) => action === 'asr' || action === 'translation')
  // The silence gives no sentence but still counts as time: 20 × 128 is 2560.
  expect(results[0]).toMatchObject({
    action: 'asr',
    data: { transType: 'en-zh', sentenceId: 1, startMs: 2560 },
  })
  const finals = results
    .filter(({ data }) => data.sentenceEnd)
    .map(({ action, data }) => `${action} ${data.lang as string}`)
  // Compares the first two finals, as the speech may hold more than one sentence.
  expect(finals.slice(0, 2)).toEqual(['asr en', 'translation zh'])

  const wav = Buffer.from(await (await fetch(`${service.url}/_local/tasks/1001/audio.wav`)).arrayBuffer())
  const bytes = frame(0).length
  // A WAV header of 44 bytes, then the 56 frames, the silent ones included.
  expect(wav.length).toBe(44 + 56 * bytes)
  // Frame 20, counted from 0, is the first loud one. It must come back byte for byte.
  expect(wav.subarray(44 + 20 * bytes, 44 + 21 * bytes)).toEqual(frame(8000))
})

it('refuses unknown tokens over HTTP and the socket and lets the client read a new one', async () => {
  const refused = await client.call('GET', '/api/user/info', { token: 'nonsense' })
  expect([refused.response.status, refused.envelope.success]).toEqual([401, false])
  // A page of another origin can read this header only when the answer exposes it.
  expect(refused.response.headers.get('access-control-expose-headers')).toContain('x-new-token')
  expect(await new Line(`${service.wsUrl}/api/ws/asr?token=nonsense`).closed).toBe(4401)
})

it('refuses in the language that the client asks for, or in English', async () => {
  const refusal = async (language: string): Promise<string> => {
    const response = await fetch(`${service.url}/api/user/loginWithVerifyCodeAndInvite`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'Accept-Language': language },
      body: JSON.stringify({ type: 'email', target: 'ada@example.com', code: '111111' }),
    })
    return ((await response.json()) as { msg: string }).msg
  }
  // There is a German wording; Dutch has none and falls back to English.
  expect([await refusal('de-DE'), await refusal('nl-NL')]).toEqual([
    'Der Bestätigungscode ist falsch oder abgelaufen',
    'The verification code is wrong or has expired',
  ])
})

// In turn: a misspelt name, a text in place of a number, a value outside the list, no change at
// all, and a misspelt fault.
it.each([
  ['settings', { organisation: 1 }],
  ['settings', { organisations: '1' }],
  ['settings', { onboarding: 'of' }],
  ['settings', {}],
  ['faults', { dorp: true }],
])('refuses to change its %s by %j, and says why', async (what, body) => {
  // A copy, because a reference to the same object would equal itself even after a change.
  const before = structuredClone(service.world.settings)
  const { response, envelope } = await client.call('POST', `/_local/${what}`, { body })
  expect([response.status, envelope.success]).toEqual([400, false])
  // The message has to name the offending key. The empty body has none, so `JSON` is looked for
  // instead.
  expect(envelope.msg).toContain(Object.keys(body)[0] ?? 'JSON')
  expect(service.world.settings).toEqual(before)
})

it('lets a page of another origin send every header that the client uses', async () => {
  const asked = ['authorization', 'x-account-context', 'x-device-id', 'x-onboarding-experiment']
  const { headers } = await fetch(`${service.url}/api/user/info`, { method: 'OPTIONS' })
  // Header names ignore case, so they are compared in lower case.
  const allowed = headers.get('access-control-allow-headers')!.toLowerCase().split(', ')
  expect(allowed).toEqual(expect.arrayContaining(asked))
  expect(headers.get('access-control-allow-methods')).toContain('PATCH')
})

it('sends a long record in a tenth of its size, and sound as it is', async () => {
  const token = await client.signIn()
  const [id] = seedRecords(service.world, { target: 'ada@example.com', library: 'long', paragraphs: 500 })
  async function shareSent(path: string): Promise<number> {
    const response = await fetch(service.url + path, { headers: { authorization: `Bearer ${token}` } })
    expect(response.status).toBe(200)
    // `content-length` counts the bytes on the wire, while `fetch` has already unpacked the body.
    // 8,000 bytes sent for 100,000 give 0.08; an uncompressed answer gives exactly 1.
    return Number(response.headers.get('content-length')) / (await response.arrayBuffer()).byteLength
  }
  expect(await shareSent(`/api/trans_task/${id}`)).toBeLessThan(0.1)
  const { voices } = (await client.call('GET', '/api/tts/catalog?scope=product', { token })).envelope.data
  const [voice] = Object.values(voices as Record<string, { previewUrls: { en: string } }>)
  // The preview's address is a full one, and `shareSent` puts the service's own in front, so just
  // the path is passed on.
  expect(await shareSent(new URL(voice!.previewUrls.en).pathname)).toBe(1)
})
