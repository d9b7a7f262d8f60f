/*
 * Tests the trial end to end, over HTTP and WebSocket, against a service started anew for each
 * test. `beforeEach` creates the session whose id and token `ask` puts into its calls, and `speak`
 * uses the ticket that a `resolve` call returned. The tests cover a pause and its resumption, the
 * end of the time, a used ticket, and calls that lack the token or an account.
 */
import { once } from 'node:events'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { TRIAL_PAUSE_COMMAND, type TrialEvent } from '../../../src/shared/service/onboarding'
import { type Fields, fields } from '../http'
import { type LocalService, startService } from '../server'
import { clientOf, frame } from '../testing'

let service: LocalService
let session: Fields

async function ask(path: string, body: Fields = {}, token = String(session.token)) {
  const address = `/api/onboarding/sessions/${String(session.id)}/${path}`
  return (await clientOf(service).call('POST', address, { body, headers: { 'x-onboarding-token': token } }))
    .envelope
}

/** Speaks for a while, pauses, and gives all that the service said. */
async function speak(launch: Fields, frames: number): Promise<TrialEvent[]> {
  // Resolves when the service closes the socket, whether after a pause, at the end of the time or
  // because it refused the ticket. In the last case the list is empty, since no event is sent.
  const socket = new WebSocket(
    `${service.wsUrl}/api${String(launch.wsEndpoint)}?ticket=${String(launch.ticket)}`,
  )
  const heard: TrialEvent[] = []
  socket.on('message', (text) => heard.push(JSON.parse(String(text))))
  socket.on('open', () => {
    // The frames go out without waiting in between. That works because the trial counts the length
    // of the sound and not the time that passes, so the test needn't last as long as the speech.
    for (let sent = 0; sent < frames; sent++) socket.send(frame(8000))
    socket.send(TRIAL_PAUSE_COMMAND)
  })
  await once(socket, 'close')
  return heard
}

beforeEach(async () => {
  // Port 0 lets the system pick a free one. Five seconds of trial are enough to finish a sentence
  // and still run out within the test.
  service = await startService(0, { settings: { trialMs: 5000, speech: 'tones' } })
  const body = { deviceInstanceId: 'device', sourceLanguage: 'en', targetLanguage: 'de', region: 'global' }
  session = fields((await clientOf(service).call('POST', '/api/onboarding/sessions', { body })).envelope.data)
})
afterEach(() => service.close())

it('translates and speaks until the time is used up, and goes on counting sentences after a pause', async () => {
  const launch = fields((await ask('resolve')).data)
  const first = await speak(launch, 20)
  expect(first.slice(0, 2).map(({ event }) => event)).toEqual(['ready', 'running'])
  // The pause comes in mid-sentence or after it, but the final translation must precede 'stopped'
  // in either case.
  expect(first.slice(-2)).toMatchObject([
    { event: 'translation', data: { sentenceId: 1, result: { lang: 'de', sentenceEnd: true } } },
    { event: 'stopped', data: { code: 'trial_paused' } },
  ])
  expect(fields((await ask('tts', { sentenceId: '1', side: 'target' })).data).audio).toBeTruthy()
  // The same ticket again: it was redeemed by the first connection, so the socket closes without
  // even a 'ready'.
  expect(await speak(launch, 0)).toEqual([])

  // Many more frames than the remaining time allows, so the service stops by itself before it
  // reads the pause command.
  const second = await speak(fields((await ask('resolve')).data), 500)
  // The first two events are 'ready' and 'running', so the third is the first result. Its id is 2
  // because the session already holds sentence 1.
  expect(second[2]).toMatchObject({ event: 'asr', data: { sentenceId: 2 } })
  expect(second.at(-1)).toEqual({ event: 'stopped', data: { code: 'trial_exhausted', remainingMs: 0 } })
  expect((await ask('resolve')).code).toBe('trial_exhausted')
})

it('refuses a wrong token, and a claim by nobody', async () => {
  // The second call brings the right token and gets past the session check. It fails because no
  // account is signed in.
  const answers = [await ask('resolve', {}, 'guessed'), await ask('claim-preview')]
  expect(answers.map(({ code }) => code)).toEqual(['trial_unauthorized', 'trial_unauthorized'])
})
