/*
 * Runs a real service with a presenter, Ada, and viewers signed in as Lin, and checks what reaches
 * the viewers over their sockets and what the HTTP interface reports. Each test gets a fresh
 * service, and the shared variables are filled before it. Viewers first fetch a ticket for the
 * share's code, then open a socket with it. Statuses change on a timer or when somebody looks, so
 * the tests wait for messages or poll.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { type LocalService, startService } from '../server'
import { clientOf, Line } from '../testing'

let service: LocalService
let client: ReturnType<typeof clientOf>
let presenter: Line
let code: string
let tokens: Record<'ada' | 'lin', string>

const ask = async (method: string, path: string, token = tokens.lin, body?: Record<string, unknown>) =>
  (await client.call(method, `/api${path}`, { token, body })).envelope
const ticketOf = async (token: string) =>
  String((await ask('POST', `/speech_share/public/session/${code}/join`, token, {})).data.joinTicket)
/**
 * The socket is opened with Lin's token whoever owns the ticket, which is how a ticket of somebody
 * else's can be tried.
 */
const watchWith = (ticket: string): Line =>
  new Line(`${service.wsUrl}/api/ws/share-viewer?shareCode=${code}&token=${tokens.lin}&joinTicket=${ticket}`)

async function watch(): Promise<Line> {
  const viewer = watchWith(await ticketOf(tokens.lin))
  await viewer.opened
  viewer.say('share_viewer_target', { targetLang: 'ja' })
  viewer.say('tts_subscribe', { enabled: true, transTypes: ['auto-ja'] })
  viewer.say('ping')
  // The service takes the messages in order, so the pong shows that the target and the
  // subscription are in force. Without this wait the presenter might speak before anybody listens.
  await viewer.hears('pong')
  return viewer
}

beforeEach(async () => {
  service = await startService()
  // Tones stand in for real speech, and with no time for finalizing an ended share is closed at
  // once.
  Object.assign(service.world.settings, { speech: 'tones', shareFinalizingMs: 0 })
  client = clientOf(service)
  tokens = { ada: await client.signIn(), lin: await client.signIn('lin@example.com') }
  ;({ line: presenter, code } = await client.present(tokens.ada))
})
afterEach(() => service.close())

it('lets nobody watch without a ticket of their own that is still good', async () => {
  // Both are fetched while tickets are still good, so the second one fails later through its age
  // alone.
  const [others, expired] = [await ticketOf(tokens.ada), await ticketOf(tokens.lin)]
  expect([await watchWith('').closed, await watchWith(others).closed]).toEqual([4403, 4403])
  await client.ask({ expireTickets: true })
  expect(await watchWith(expired).closed).toBe(4403)
  expect((await ask('GET', '/speech_share/public/session/NONE/resolve')).code).toBe(2002)
})

it('passes on words, speech and speakers, and charges for the peak', async () => {
  // Four viewers are one more than watch for free. That adds 1 for participants to the 2 for
  // languages, hence the multiplier of 3 below.
  const [viewer] = await Promise.all([watch(), watch(), watch(), watch()])
  await presenter.speak(1)
  // The viewers subscribed to `auto-ja`, yet hear `en-ja`, since only the target language is
  // compared.
  expect((await viewer.hears('tts_audio')).data.transType).toBe('en-ja')
  const sentences = [{ sentenceId: 1, segmentIndex: 0 }]
  const move = { speakerId: '2', sentences, operationId: 'move' }
  await ask('PATCH', '/trans_task/1001/realtime/paragraph/speaker', tokens.ada, move)
  await viewer.hears('share_speaker_state', ({ kind }) => kind === 'paragraph_override')
  viewer.say('share_speaker_sync', { requestId: 'r', sentenceRefs: sentences })
  const { data } = await viewer.hears('share_speaker_state', ({ requestId }) => requestId === 'r')
  expect(data.overrides).toEqual([{ ...sentences[0], speakerId: '2' }])

  await client.ask({ viewers: true, drop: true })
  // Polled, because the count falls only when the service has noticed the dropped sockets. The
  // peak, and the price with it, stays.
  await expect
    .poll(async () => (await ask('GET', '/speech_share/session/current', tokens.ada)).data)
    .toMatchObject({ status: 'active', viewerCount: 0, viewerPeak: 4, billingMultiplier: 3 })
})

it('suspends a share whose presenter is silent, and says how long the presentation has run', async () => {
  const viewer = await watch()
  await presenter.speak(1)
  const { elapsedSeconds } = service.world.tasks.get(1001)!
  // Puts the clock 11 seconds ahead, past the 10 seconds of silence that suspend a share, and lets
  // it run on. It is built on `performance`, since calling `Date.now` in here would call the mock
  // itself.
  const clock = vi
    .spyOn(Date, 'now')
    .mockImplementation(() => performance.timeOrigin + performance.now() + 11_000)
  onTestFinished(() => clock.mockRestore())
  const { data } = await viewer.hears('share_status', ({ status }) => status === 'suspended')
  // The leap of the clock doesn't count as presenting: the time told is still the one read before
  // it.
  expect([data.elapsedTime, elapsedSeconds > 0]).toEqual([elapsedSeconds, true])
  // Only messages after this point are searched; the viewer has heard `active` before the
  // suspension too.
  const told = viewer.heard.length
  presenter.say('ping')
  await expect.poll(() => viewer.heard.slice(told).map((one) => one.data?.status)).toContain('active')
})

it.each([
  ['stop', { shareTranscriptWithParticipants: true }, 'host_ended', 1],
  ['stop', { shareTranscriptWithParticipants: false }, 'host_ended', 0],
  ['pause', {}, 'suspend_timeout', 0],
])('closes after %s %j', async (action, options, closeReason, records) => {
  const viewer = await watch()
  await presenter.speak(1)
  // With no time to wait, the first look at a paused share closes it. Stopping doesn't depend on
  // this setting.
  service.world.settings.shareSuspendMs = 0
  presenter.say(action, options)
  const { data } = await viewer.hears('share_status', ({ status }) => status === 'closed')
  expect(data).toMatchObject({ closeReason, canViewRecords: records > 0 })
  expect((await ask('GET', '/speech_share/records/page')).data.total).toBe(records)
  expect((await ask('GET', '/speech_share/session/current', tokens.ada)).data).toBeNull()
  expect((await ask('POST', `/speech_share/public/session/${code}/join`, tokens.lin, {})).code).toBe(2004)
})
