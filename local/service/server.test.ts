import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { startService, type LocalService } from './server'

type Body = Record<string, unknown>
interface Envelope {
  success: boolean
  code: number
  data: Body
}

let service: LocalService
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.close())
beforeEach(() => service.world.reset())

async function call(method: string, path: string, body?: Body, token?: string) {
  const response = await fetch(service.url + path, {
    method,
    headers: {
      'content-type': 'application/json',
      'x-region': 'global',
      ...(token && { authorization: token }),
    },
    body: body && JSON.stringify(body),
  })
  return { response, envelope: (await response.json()) as Envelope }
}

async function signIn(): Promise<string> {
  const body = { type: 'email', target: 'ada@example.com', code: '000000' }
  return (await call('POST', '/api/user/loginWithVerifyCodeAndInvite', body)).envelope.data.token as string
}

const FRAME_SAMPLES = 2048
/** One frame of a steady tone, or of silence. */
const frame = (level: number): Buffer =>
  Buffer.from(Int16Array.from({ length: FRAME_SAMPLES }, (_, i) => Math.sin(i / 5) * level).buffer)

async function openTask(token: string, start: Body) {
  const launch = (await call('POST', '/api/realtime/resolve', { preferredPublicModelCode: '1.0' }, token))
    .envelope
  const socket = new WebSocket(`${service.wsUrl}${String(launch.data.wsEndpoint)}?token=${token}`)
  const heard: { action: string; data: Body }[] = []
  socket.on('message', (raw) => heard.push(JSON.parse(String(raw)) as { action: string; data: Body }))
  const closed = new Promise<number>((resolve) => socket.on('close', resolve))
  await new Promise((resolve) => socket.on('open', resolve))
  const say = (action: string, data: Body = {}): void => socket.send(JSON.stringify({ action, data }))
  say('start', { ...start, launchToken: launch.data.launchToken })
  await expect.poll(() => heard[0]?.action).toBe('start_response')
  return { socket, heard, closed, say }
}

it('hears speech, says nothing to silence, and keeps every sample', async () => {
  const { socket, heard, closed, say } = await openTask(await signIn(), {
    modeCode: 'pair',
    transLangList: ['en-zh', 'zh-en'],
  })
  for (let index = 0; index < 20; index += 1) socket.send(frame(0))
  for (let index = 0; index < 30; index += 1) socket.send(frame(8000))
  for (let index = 0; index < 6; index += 1) socket.send(frame(0))
  say('stop')
  expect(await closed).toBe(1000)

  const results = heard.filter(({ action }) => action === 'asr' || action === 'translation')
  expect(results[0]).toMatchObject({
    action: 'asr',
    data: { transType: 'en-zh', sentenceId: 1, startMs: 2560 },
  })
  const finals = results
    .filter(({ data }) => data.sentenceEnd)
    .map(({ action, data }) => `${action} ${data.lang as string}`)
  expect(finals.slice(0, 2)).toEqual(['asr en', 'translation zh'])

  const wav = Buffer.from(await (await fetch(`${service.url}/_local/tasks/1001/audio.wav`)).arrayBuffer())
  expect(wav.length).toBe(44 + 56 * FRAME_SAMPLES * 2)
  expect(wav.subarray(44 + 20 * FRAME_SAMPLES * 2, 44 + 21 * FRAME_SAMPLES * 2)).toEqual(frame(8000))
})

it('refuses unknown tokens on both roads and lets the client read a new one', async () => {
  const refused = await call('GET', '/api/user/info', undefined, 'nonsense')
  expect([refused.response.status, refused.envelope.success]).toEqual([401, false])
  expect(refused.response.headers.get('access-control-expose-headers')).toBe('x-new-token')
  const socket = new WebSocket(`${service.wsUrl}/api/ws/asr?token=nonsense`)
  expect(await new Promise((resolve) => socket.on('close', resolve))).toBe(4401)
})

it('fails as it is told: a cut line, a late answer, a lost answer', async () => {
  const { heard, closed, say } = await openTask(await signIn(), { transLangList: ['en-zh'] })
  await call('POST', '/_local/faults', {
    answer: { to: 'pause', omit: true },
    send: { action: 'system_notification' },
  })
  say('ping')
  await expect.poll(() => heard.map(({ action }) => action)).toContain('pong')
  expect(heard.map(({ action }) => action)).toContain('system_notification')
  await call('POST', '/_local/faults', { drop: true, http: { path: '/client_feature_flags', status: 503 } })
  expect(await closed).toBe(1006)
  expect((await call('GET', '/api/client_feature_flags')).response.status).toBe(503)
  expect((await call('GET', '/api/client_feature_flags')).response.status).toBe(200)
})
