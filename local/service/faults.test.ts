/*
 * Runs one real service for all tests and disturbs it through the control routes, then watches
 * what a client sees on its sockets and HTTP answers. The world is reset and a new token fetched
 * before each test, so no fault or task carries over. Most tests follow one order: begin a line,
 * ask for a fault, act, and check what was heard or how the line closed. Faults on a start or on
 * an HTTP answer have to be asked for before the request that they are to hit.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { startService, type LocalService } from './server'
import { clientOf, type Line } from './testing'

let service: LocalService
let client: ReturnType<typeof clientOf>
let token: string
beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(async () => {
  // Resetting also restarts the numbering that the tests rely on: the first task of each is 1001.
  service.world.reset()
  token = await client.signIn()
})

const PAIR = { modeCode: 'pair', transLangList: ['en-zh', 'zh-en'] }
const begin = (): Promise<Line> => client.begin(token, PAIR)

describe('a connection', () => {
  // 1006 is never sent in a close frame; a client reports it when the line is cut without one.
  it.each([1000, 1006, 1012, 4401])('ends with %i while the task runs', async (code) => {
    const line = await begin()
    await client.ask({ close: { code } })
    expect(await line.closed).toBe(code)
  })

  it('ends in the middle of each action, before it is answered', async () => {
    // Queued before the socket opens, since the start is the message that it has to catch.
    await client.ask({ answer: { to: 'start', close: 1012 } })
    expect(await (await client.open(token, 'start', PAIR)).closed).toBe(1012)
    for (const action of ['pause', 'stop']) {
      const line = await begin()
      await client.ask({ answer: { to: action, close: 1006 } })
      line.say(action)
      expect(await line.closed).toBe(1006)
      // The close has to replace the answer, not follow it.
      expect(line.heard.map((message) => message.action)).not.toContain(`${action}_response`)
    }
    await client.ask({ answer: { to: 'resume', close: 1000 } })
    expect(await (await client.open(token, 'resume', { ...PAIR, taskId: 1002 })).closed).toBe(1000)
  })

  it('hears everything and says nothing, until it is asked to speak again', async () => {
    const line = await begin()
    await client.ask({ silent: true })
    line.say('ping')
    line.say('pause')
    await client.call('GET', '/_local/tasks')
    await client.ask({ silent: false })
    line.say('ping')
    await line.hears('pong')
    // The ping and the pause sent during the silence must stay unanswered for good. Only the last
    // ping may yield a match, so a late pong or `pause_response` would make two.
    expect(line.heard.filter(({ action }) => /pong|pause/.test(action))).toHaveLength(1)
  })

  it('answers late, differently, with an error, or leaves out the close', async () => {
    await client.ask({ answer: { to: 'start', delayMs: 20, data: { status: 'waiting' } } })
    const line = await begin()
    expect(line.heard[0]!.data).toMatchObject({ taskId: 1001, status: 'waiting' })
    // Both faults wait for a stop and happen once each, so the first stop gets the error and the
    // second is answered without a close.
    await client.ask({ answer: { to: 'stop', error: { msg: 'busy', reasonCode: 'x' } } })
    await client.ask({ answer: { to: 'stop', keepOpen: true } })
    line.say('stop')
    expect(await line.hears('error')).toEqual({ action: 'error', msg: 'busy', reasonCode: 'x' })
    line.say('stop')
    await line.hears('stop_response')
    // The pong proves that the socket outlived the answer to stop.
    line.say('ping')
    await line.hears('pong')
  })

  // 0.02 seconds and 20 milliseconds are the same wait, kept short so that the close comes soon.
  it.each([
    ['server_draining_soft', { maxWaitSeconds: 0.02 }],
    ['server_draining', { closeAfterMs: 20 }],
    ['model_fallback_reconnect', { fromModel: '1.1', toModel: '1.1B2', closeAfterMs: 20 }],
    ['oversized_credit_delta_restart', { closeAfterMs: 20 }],
  ])('is given up some time after %s was announced', async (type, more) => {
    const line = await begin()
    await client.ask({ notify: { type, ...more } })
    // `closeAfterMs` steers the service alone and is kept out of what the client is told.
    expect((await line.hears('system_notification')).data).not.toHaveProperty('closeAfterMs')
    expect(await line.closed).toBe(1012)
    // Just this one notice ends the task; after the others it is still running when the line has
    // closed.
    const isEnded = type === 'oversized_credit_delta_restart'
    expect(service.world.tasks.get(1001)!.state).toBe(isEnded ? 'ended' : 'running')
    // The fallback also changes which model is resolved afterwards, from 1.1 to 1.1B2.
    const { resolvedPublicModelCode } = await client.resolve(token)
    expect(resolvedPublicModelCode).toBe(type === 'model_fallback_reconnect' ? '1.1B2' : '1.1')
  })
})

it('loses, doubles, delays and swaps results', async () => {
  // Speaks two sentences and waits for the close, so that everything due has arrived, then names
  // the first three final results. Undisturbed, each sentence gives its asr before its
  // translation. The fault strikes once, at the first final result, which is asr 1.
  const results = async (how: 'late' | 'twice' | 'never' | 'swapped'): Promise<unknown[]> => {
    const line = await begin()
    await client.ask({ results: { how, delayMs: 0, final: true } })
    await line.speak(2)
    line.say('stop')
    await line.closed
    return line.heard
      .filter(({ data }) => data?.sentenceEnd)
      .slice(0, 3)
      .map(({ action, data }) => `${action} ${data.sentenceId as number}`)
  }
  expect(await results('never')).toEqual(['translation 1', 'asr 2', 'translation 2'])
  expect(await results('twice')).toEqual(['asr 1', 'asr 1', 'translation 1'])
  expect(await results('swapped')).toEqual(['translation 1', 'asr 1', 'asr 2'])
  // Only the first place is checked, because where the delayed asr 1 lands depends on timing.
  expect((await results('late'))[0]).toBe('translation 1')
})

it('tells sound that came at the wrong time from sound that was heard', async () => {
  const line = await begin()
  // Leaves the socket open after the pause, so that the sound sent next still arrives.
  await client.ask({ answer: { to: 'pause', keepOpen: true } })
  line.sound(256)
  line.say('pause')
  line.sound(128)
  // Messages on a socket keep their order, so the pong shows that the pause and both sounds were
  // taken in. The 256 ms before the pause count as heard, the 128 ms after it as stray. The ping
  // itself isn't among the task's messages.
  line.say('ping')
  await line.hears('pong')
  const { envelope } = await client.call('GET', '/_local/tasks')
  expect(envelope.data).toMatchObject([
    {
      id: 1001,
      state: 'paused',
      audioMs: 256,
      strayAudioMs: 128,
      messages: [{ action: 'start' }, { action: 'pause' }],
    },
  ])
})

describe('an HTTP answer', () => {
  // The default is read at each call, so it is the token of the current test.
  const flags = (signed = token) => client.call('GET', '/api/client_feature_flags', { token: signed })
  const http = (fault: object) => client.ask({ http: { path: '/client_feature_flags', ...fault } })

  // The faults are used up in the order they were asked for: calls one and two get the 429, the
  // third the altered flag, the fourth no answer, and the fifth is normal again.
  it('fails, is altered or never comes, as often as asked', async () => {
    await http({ code: 429, data: { retryAfterSeconds: 9 }, times: 2 })
    await http({ merge: { speakerDiarizationAvailable: 'maybe' } })
    await http({ drop: true })
    for (let index = 0; index < 2; index += 1) {
      expect((await flags()).envelope).toMatchObject({
        success: false,
        code: 429,
        data: { retryAfterSeconds: 9 },
      })
    }
    expect((await flags()).envelope.data).toEqual({
      speakerDiarizationAvailable: 'maybe',
      windowsVirtualMicAvailable: false,
    })
    // Node's `fetch` rejects with this message when the connection breaks before a response.
    await expect(flags()).rejects.toThrow('fetch failed')
    expect((await flags()).envelope.success).toBe(true)
  })

  it('carries a refreshed token of the same session, which may be the only one from then on', async () => {
    await client.ask({ renewToken: { dropOld: true } })
    const renewed = (await flags()).response.headers.get('x-new-token')!
    const info = (signed: string) => client.call('GET', '/api/user/info', { token: signed })
    // With `dropOld` the first token is refused from then on, while the renewed one works.
    expect([(await info(token)).response.status, (await info(renewed)).response.status]).toEqual([401, 200])
  })

  it('refuses everybody after their sessions were revoked, and closes their sockets', async () => {
    const line = await begin()
    await client.ask({ revokeSessions: true })
    // The socket is closed with 4401, and the HTTP call after it gets the matching 401.
    expect(await line.closed).toBe(4401)
    expect((await client.call('GET', '/api/user/info', { token })).response.status).toBe(401)
  })
})
