/*
 * Runs the whole trial against a fake service, fake sockets and a fake audio store, and checks the
 * state, the message and what was sent. `setUp` creates a trial, and `setUpRunning` takes it to
 * the point where the service has confirmed it; from there each test plays the service by hand
 * through the socket. Calls to the service, sockets and clips are recorded in lists that all tests
 * share and that are emptied or made anew before each one. Where time limits matter, fake timers
 * stand in for the clock.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { sleep } from '@shared/util/time'
import { connectPort } from '@/core/port'
import { accountPort, useAuthStore } from '@/core/account'
import { withUserMessage } from '@/core/errors'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { acceptAiDataConsent } from '../consent/consent'
import { cancelRegionRequest } from '../consent/regionRequest'
import type { PlaybackOutcome } from '../playback/watchTrialAudioPlayback'
import { storeOnboardingSession } from '../service/storedSession'
import {
  type Deferred,
  deferred,
  fakeOnboardingService,
  type FakeOnboardingService,
  inScope,
  refusal,
  sessionOf,
} from '../testing/fakeOnboardingService'
import { useOnboardingTrial } from './useOnboardingTrial'

type Listener = (samples: Int16Array) => void

const task = reactive({ taskStatus: 'idle' })
const homeListener: Listener = () => {}
/**
 * One store for all tests. Listener, capture mode and recording flag are what a trial borrows, and
 * `isGivenBack` checks that they are back at the values given here.
 */
const audio = {
  listener: homeListener,
  getIsRecording: false,
  getAudioState: { microphoneEnabled: true, systemEnabled: false },
  getAudioDataListener: (): Listener => audio.listener,
  setAudioDataListener: (listener: Listener) => void (audio.listener = listener),
  mode: 'stable_v1',
  getRealtimePcmCaptureMode: () => audio.mode,
  setRealtimePcmCaptureMode: (mode: string) => void (audio.mode = mode),
  toggleMicrophone: vi.fn<() => Promise<void>>(async () => {}),
  toggleSystem: vi.fn<(isOn: boolean) => Promise<void>>(async () => {}),
  startRecording: async () => void (audio.getIsRecording = true),
  stopRecording: () => void (audio.getIsRecording = false),
  cleanup() {},
}
/**
 * One entry for each clip that was asked to play. It stays pending until a test resolves or
 * rejects it, so the test decides when a clip ends.
 */
const clips: ({ sound: string } & Deferred<PlaybackOutcome>)[] = []

vi.mock(import('@/audio'), async (original) => ({
  ...(await original()),
  useAudioStreamStore: (() => audio) as never,
}))
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => task) as never,
}))
// With the catalogue ready and every language available, speech depends only on the switches and
// the queue.
vi.mock(import('@/realtime/speech'), async (original) => ({
  ...(await original()),
  productTtsCatalogStatus: { value: 'ready' } as never,
  refreshProductTtsCatalog: async () => null,
  isTtsAvailableForLanguage: () => true,
}))
vi.mock(import('../playback/clipPlayer'), () => ({
  createClipPlayer: () => ({
    // `push` returns the new length, so one less is the index of the entry just added.
    play: (sound: string) => clips[clips.push({ sound, ...deferred<PlaybackOutcome>() }) - 1]!.promise,
    dispose() {},
  }),
}))

/**
 * Opens by itself in a microtask, when the code that created it has had time to attach its
 * handlers. It says nothing on its own: `ready` and `running` come from the test.
 */
class TrialSocket extends FakeSocket {
  constructor(url: string) {
    super(url)
    queueMicrotask(() => this.opens())
  }
  /** Commands, and the lengths of frames. */
  get heard(): (string | number)[] {
    return this.sent.map((data) => (typeof data === 'string' ? data : data.byteLength / 2))
  }
  say(event: string, data?: object): void {
    this.says({ event, data })
  }
  /**
   * A final translation unless told otherwise, and only final ones are to be spoken. The text
   * carries the number of the sentence, so its place in the list can be checked.
   */
  translate(sentenceId: number, sentenceEnd = true): void {
    this.say('translation', { sentenceId, result: { text: `第${sentenceId}句`, lang: 'zh', sentenceEnd } })
  }
}
const sockets = FakeSocket.all as TrialSocket[]

let service: FakeOnboardingService
beforeEach(async () => {
  service = await fakeOnboardingService()
  vi.stubGlobal('WebSocket', TrialSocket)
  acceptAiDataConsent()
  // Emptied in place, because `sockets` is the very array that `FakeSocket` fills.
  sockets.length = clips.length = 0
  task.taskStatus = 'idle'
})
afterEach(() => void vi.useRealTimers())

function setUp(replay = false, keywords = ['API']) {
  const active = ref(true)
  const target = ref('zh')
  const knowledge = () => ({ keywords, context: '' })
  const options = {
    active: () => active.value,
    source: () => 'en',
    target: () => target.value,
    knowledge,
    replay,
  }
  return { active, target, ...inScope(() => useOnboardingTrial(options)) }
}

/**
 * Waits for the socket at this place in the list, counted from the start of the test.
 */
const opened = async (at = 0): Promise<TrialSocket> => {
  await expect.poll(() => sockets[at]?.readyState).toBe(FakeSocket.OPEN)
  return sockets[at]!
}

async function setUpRunning() {
  const trial = setUp()
  trial.start()
  const socket = await opened()
  socket.say('ready')
  socket.say('running')
  await expect.poll(() => trial.state.value).toBe('running')
  return { ...trial, socket }
}

it('sends translations of keywords only with the pair for which they were reviewed', async () => {
  const keywords = ['API', 'latency = 延迟']
  const { active, target, start } = setUp(false, keywords)
  const sentFor = async (language: string): Promise<unknown> => {
    target.value = language
    await nextTick()
    // Sockets of earlier rounds stay in the list, so the next one will stand at the present
    // length.
    const { length } = sockets
    start()
    const socket = await opened(length)
    // A clean close ends this round, and the next call can start the trial again.
    socket.closes(1000)
    return service.calls.findLast(({ name }) => name === 'knowledge')?.body.keywords
  }
  expect(await sentFor('zh')).toEqual(['API', 'latency = 延迟'])
  expect(await sentFor('de')).toEqual(['API', 'latency'])
  // The person goes back to their list, and adds to it.
  active.value = false
  // `uptime` is reviewed while the pair is en-de, whereas the older entries keep en-zh from the
  // first time. So German gets `latency` without its Chinese translation, and Chinese gets
  // `uptime` without its German one.
  keywords.push('uptime = Laufzeit')
  active.value = true
  expect(await sentFor('de')).toEqual(['API', 'latency', 'uptime = Laufzeit'])
  expect(await sentFor('zh')).toEqual(['API', 'latency = 延迟', 'uptime'])
})

const isGivenBack = (): boolean =>
  audio.listener === homeListener && audio.mode === 'stable_v1' && !audio.getIsRecording

it('sends one frame until the service runs, and everything in frames after that', async () => {
  const { start, state } = setUp()
  start()
  // The second start has to be without effect: one round of requests and one socket are expected
  // below.
  start()
  const socket = await opened()
  expect([service.names(), sockets.length]).toEqual([['sessions', 'knowledge', 'resolve'], 1])
  expect(socket.url).toMatch(/\/api\/ws\/trial\?ticket=a%20b$/)

  socket.say('ready')
  // Before the service runs it takes a single frame. The empty chunk must not use it up, 9000
  // samples are cut to 8000, and the 500 are dropped. After `running`, 20 000 samples leave as
  // 8000, 8000 and 4000.
  for (const length of [0, 9000, 500]) audio.listener(new Int16Array(length))
  expect(state.value).toBe('starting')
  socket.say('running')
  audio.listener(new Int16Array(20_000))
  expect([state.value, socket.heard]).toEqual(['running', [8000, 8000, 8000, 4000]])
})

it('takes the last sentence during a pause without speaking it, and waits 12 s at most', async () => {
  const { socket, pause, state, paragraphs } = await setUpRunning()
  // Set before the pause, so that its limit of 12 s runs on the fake clock.
  vi.useFakeTimers()
  const pausing = pause()
  // Checked without any wait: the command is out and the microphone is free before the service has
  // answered.
  expect([socket.heard, isGivenBack()]).toEqual([['{"action":"pause"}'], true])
  // Sent in the wrong order on purpose. The paragraphs must follow the sentence numbers, 9 before
  // 10, and not the order of arrival.
  socket.translate(10)
  socket.translate(9)
  await vi.advanceTimersByTimeAsync(12_000)
  await pausing
  expect(paragraphs.value.map(({ target }) => target)).toEqual(['第9句', '第10句'])
  expect([state.value, socket.closedWith.length, service.names().includes('tts')]).toEqual([
    'paused',
    1,
    false,
  ])
})

// Each row names what happens to a running trial, the state it must end in and words from the
// message. A broken or unreadable connection is an error, while an orderly end by the service
// leaves the trial paused, or ended when the time is used up.
it.each<[string, (socket: TrialSocket) => void, string, string]>([
  ['an unreadable message', (socket) => socket.say('asr', {}), 'error', 'temporarily unavailable'],
  ['a line that broke', (socket) => socket.closes(1006), 'error', 'Network connection lost'],
  [
    'a service that closes without a word',
    (socket) => socket.closes(1000),
    'paused',
    'temporarily unavailable',
  ],
  ['a refusal', (socket) => socket.say('stopped', { code: 'trial_start_timeout' }), 'paused', 'too long'],
  [
    'the end of the time',
    (socket) => socket.say('stopped', { code: 'trial_exhausted' }),
    'ended',
    'has ended',
  ],
  [
    'a line that is too slow',
    (socket) => {
      // Sound of 16 samples a millisecond at two bytes each makes 64 000 bytes in the 2000 ms that
      // may pile up, so this is one byte too many.
      socket.bufferedAmount = 64_001
      audio.listener(new Int16Array(1))
      // Completes the pause that follows, which would otherwise wait for its time limit.
      socket.closes(1000)
    },
    'paused',
    'too slow',
  ],
])('releases the microphone and says why after %s', async (_, happen, expected, words) => {
  const { socket, state, message } = await setUpRunning()
  happen(socket)
  await expect.poll(() => state.value).toBe(expected)
  expect(message.value).toContain(words)
  expect(isGivenBack()).toBe(true)
})

/** As on a line that takes everything and brings nothing. */
const neverAnswer = () =>
  vi.stubGlobal(
    'fetch',
    (_: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) =>
        signal?.addEventListener('abort', () => reject(new DOMException('Aborted', 'AbortError'))),
      ),
  )

// Each row changes how the service answers, lets the given time pass while the person's sound goes
// out, and names the expected state and words of the message. The service can only count as lost
// when it answers nothing and sends nothing; slow answers, error pages and a single failed request
// must not end the trial.
it.each<[string, (socket: TrialSocket) => unknown, number, string, string]>([
  [
    'goes on for a silent speaker, with a service that is slow to answer',
    () => (service.answers.s1 = () => sleep(4000).then(() => sessionOf('s1'))),
    120_000,
    'running',
    '',
  ],
  [
    'goes on while the service refuses to say more',
    () => vi.stubGlobal('fetch', async () => new Response('<html>', { status: 502 })),
    120_000,
    'running',
    '',
  ],
  [
    'goes on after a question that failed at once, as while the network changes',
    () => vi.stubGlobal('fetch', vi.fn(fetch).mockRejectedValueOnce(new TypeError('Failed to fetch'))),
    12_000,
    'running',
    '',
  ],
  ['notices a line that stands', neverAnswer, 12_000, 'error', 'Network connection lost'],
  [
    'goes on for as long as text comes, however late the service answers',
    (socket) => {
      neverAnswer()
      // A text every 4 s, ten in all. They are unfinished sentences, so no speech is requested on
      // a line that answers nothing.
      for (let ms = 0; ms < 40_000; ms += 4000) setTimeout(() => socket.translate(1, false), ms)
    },
    40_000,
    'running',
    '',
  ],
])('%s', async (_, happen, afterMs, expected, words) => {
  // The clock of `performance` is faked along with the timeouts, because waits on the line are
  // measured with `performance.now()` and have to agree with them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const { state, message, socket } = await setUpRunning()
  happen(socket)
  for (let passedMs = 0; passedMs < afterMs; passedMs += 500) {
    // 8000 samples every 500 ms is the pace of real speech. Once the trial has failed, the
    // listener is no longer its own.
    if (state.value === 'running') audio.listener(new Int16Array(8000))
    await vi.advanceTimersByTimeAsync(500)
  }
  expect([state.value, message.value, isGivenBack()]).toEqual([
    expected,
    expect.stringContaining(words),
    expected !== 'running',
  ])
})

it.each<[string, (socket: TrialSocket) => unknown, number, string, string]>([
  [
    'gives up a handshake that nobody answers',
    (socket) => (socket.opens = () => {}),
    8000,
    'error',
    'connection lost',
  ],
  [
    'gives a service that can be reached all its time to start',
    (socket) => setTimeout(() => socket.say('ready')),
    60_000,
    'starting',
    '',
  ],
])('%s', async (_, arrange, afterMs, expected, words) => {
  vi.useFakeTimers()
  const { start, state, message } = setUp()
  start()
  // Goes on by single microtasks, so that `arrange` can replace `opens` before the socket calls
  // it.
  while (!sockets[0]) await Promise.resolve()
  arrange(sockets[0])
  await vi.advanceTimersByTimeAsync(1000)
  audio.listener(new Int16Array(8000))
  // Stops short of the limit and then passes it. With 8000 the trial must still be starting after
  // 7 s and have failed after 9 s; with 60 000 it is still starting after 61 s.
  await vi.advanceTimersByTimeAsync(afterMs - 2000)
  expect(state.value).toBe('starting')
  await vi.advanceTimersByTimeAsync(2000)
  expect([state.value, message.value]).toEqual([expected, expect.stringContaining(words)])
  expect(isGivenBack()).toBe(expected !== 'starting')
})

// Each row spoils one condition before the start. In every case no socket may be opened and the
// audio must be given back, and the message has to name the reason.
it.each<[string, () => unknown, string, string]>([
  ['a live task', () => (task.taskStatus = 'running'), 'idle', 'already active'],
  [
    'a refused microphone',
    () => audio.toggleMicrophone.mockRejectedValueOnce(new DOMException('no', 'NotAllowedError')),
    'error',
    'not granted',
  ],
  [
    'a computer without a microphone',
    () =>
      audio.toggleMicrophone.mockRejectedValueOnce(
        withUserMessage(new DOMException('none', 'NotFoundError'), 'uiText.audioNoMicrophone'),
      ),
    'error',
    'No available microphone found',
  ],
  [
    'a broken microphone',
    () => audio.toggleMicrophone.mockRejectedValueOnce(new DOMException('no', 'NotReadableError')),
    'error',
    'check your microphone',
  ],
  [
    'a used-up device',
    () => (service.answers.sessions = () => refusal('device_trial_limit')),
    'error',
    'today',
  ],
  [
    'a declined consent',
    () => {
      // Takes away the consent that `beforeEach` gave, so the start has to ask for it. The timeout
      // then declines once the question is open.
      localStorage.clear()
      setTimeout(cancelRegionRequest)
    },
    'error',
    'did not agree',
  ],
])('does not start with %s', async (_, arrange, expected, words) => {
  arrange()
  const { start, state, message } = setUp()
  start()
  await expect.poll(() => [state.value, sockets, isGivenBack()]).toEqual([expected, [], true])
  expect(message.value).toContain(words)
})

it('says that the service is silent while it starts, and lets the person stop waiting', async () => {
  vi.useFakeTimers()
  neverAnswer()
  const { start, pause, state, message, canRetry } = setUp()
  start()
  // Five seconds of silence pass without a word; the notice has to come within the next two.
  await vi.advanceTimersByTimeAsync(5000)
  expect(message.value).toBe('')
  await vi.advanceTimersByTimeAsync(2000)
  expect([state.value, message.value, canRetry.value]).toEqual([
    'starting',
    expect.stringContaining('not answered yet'),
    false,
  ])
  // Not awaited: the person must see the pause at once, though the request is still unanswered.
  void pause()
  await vi.advanceTimersByTimeAsync(0)
  expect([state.value, canRetry.value, isGivenBack()]).toEqual(['paused', true, true])
  // Once the silent request has run out, the next try asks anew.
  await vi.advanceTimersByTimeAsync(30_000)
  // This removes the stub for the socket along with the one for `fetch`, so the service, the
  // socket and the consent are all set up again.
  vi.unstubAllGlobals()
  service = await fakeOnboardingService()
  vi.stubGlobal('WebSocket', TrialSocket)
  acceptAiDataConsent()
  start()
  await vi.advanceTimersByTimeAsync(5000)
  // The only socket belongs to the second try, since the first never got as far as opening one.
  expect(sockets).toHaveLength(1)
})

it('opens no socket for a step that was left while it started', async () => {
  const { start, active, state } = setUp()
  // The step is left while the second of the three requests is being answered, before the trial
  // knows where to connect.
  service.answers.knowledge = () => (active.value = false)
  start()
  await expect.poll(() => [state.value, sockets, isGivenBack()]).toEqual(['paused', [], true])
})

// Changing the sources of a running trial means a pause and a new start. Of two changes in a row
// the last one counts, and a pause by the person cancels the restart.
it.each([false, true])('restarts with new sources, unless it is paused meanwhile (%s)', async (isPaused) => {
  const { socket, configureSources, pause, state } = await setUpRunning()
  // Forgets the calls of the first start, so that the first one found below belongs to the
  // restart.
  audio.toggleSystem.mockClear()
  configureSources({ microphone: false, system: false })
  configureSources({ microphone: true, system: true })
  // Begun before the close, because it is the close that ends the old connection and lets the
  // pause or the restart go on.
  const pausing = isPaused ? pause() : opened(1)
  socket.closes(1000)
  await pausing
  expect([state.value, sockets.length, audio.toggleSystem.mock.calls[0]?.[0]]).toEqual(
    isPaused ? ['paused', 1, undefined] : ['starting', 2, true],
  )
})

it('begins empty with another pair', async () => {
  const { socket, target, state, paragraphs } = await setUpRunning()
  socket.translate(1, false)
  target.value = 'ja'
  await nextTick()
  // Comes over the old connection after the change, and must not show up under the new pair.
  socket.translate(2)
  socket.closes(1000)
  await expect.poll(() => [state.value, paragraphs.value]).toEqual(['idle', []])
})

it('forgets what was said when its speaker signs out, though their profile never came', async () => {
  const auth = useAuthStore()
  // Only credentials arrive here and no profile, so the change of person has to be noticed from
  // these alone.
  auth.syncCredentials({ version: 1, token: 'token', userId: '7', region: 'global' })
  const { socket, paragraphs } = await setUpRunning()
  socket.translate(1)
  expect(paragraphs.value).toHaveLength(1)
  auth.syncCredentials({ version: 1, token: null, userId: null, region: 'global' })
  await nextTick()
  // The text is gone by the next tick, while the old connection has only just been asked to pause.
  expect([socket.heard.at(-1), paragraphs.value]).toEqual(['{"action":"pause"}', []])
})

// The stored session has no time left. Normally the trial shows its text, counts as ended and
// tells the person once; a replay asks the service for the session too, but shows and tells
// nothing.
it.each([
  [false, 'ended', 1],
  [true, 'idle', 0],
])('restores a used-up session, but not in a replay (%s)', async (replay, expected, count) => {
  const told = vi.fn<typeof accountPort.toast>()
  const disconnect = connectPort(accountPort, { toast: told })
  const session = sessionOf('old', {
    remainingMs: 0,
    content: { sentences: { 1: { sourceText: 'Hello.' } } },
  })
  storeOnboardingSession(session)
  service.sessions.set('old', session)
  const { state, paragraphs } = setUp(replay)
  await expect.poll(() => service.names()).toEqual(['old'])
  await expect
    .poll(() => [state.value, paragraphs.value.length, told.mock.calls.length])
    .toEqual([expected, count, count])
  // The port is shared with the other tests, so the listener is taken off again.
  disconnect()
})

describe('speech', () => {
  const played = (): string[] => clips.map(({ sound }) => sound)
  // Only requests for speech carry a sentence, and `flatMap` drops the empty lists of the others.
  const synthesised = (): unknown[] => service.calls.flatMap(({ body }) => body.sentenceId ?? [])

  it('speaks each final translation once, in order, and prepares one ahead', async () => {
    const { socket, playbackActive } = await setUpRunning()
    socket.translate(4, false)
    // Sentence 1 is sent twice but may be spoken only once, and sentence 4 is unfinished and stays
    // silent.
    for (const id of [1, 1, 2, 3]) socket.translate(id)
    await expect.poll(played).toEqual(['sound 1'])
    // While the first clip plays, the second sentence has been fetched but the third has not.
    expect(synthesised()).toEqual(['1', '2'])
    for (const index of [0, 1, 2]) {
      // The next clip is created only after the one before has ended, so each has to be awaited
      // before it can be resolved.
      await expect.poll(() => clips[index]).toBeDefined()
      clips[index]!.resolve('ended')
    }
    await expect.poll(() => playbackActive.value).toBe(false)
    expect(played()).toEqual(['sound 1', 'sound 2', 'sound 3'])
  })

  // A held clip is played again from the queue, and a failed one is queued anew. Both have to end
  // in a second clip with the same sound.
  it.each(['held', 'failed'])(
    'offers a retry for a clip that was %s, while the text goes on',
    async (fate) => {
      const { socket, playbackMessage, retryPlayback, state } = await setUpRunning()
      socket.translate(1)
      await expect.poll(played).toHaveLength(1)
      if (fate === 'held') clips[0]!.resolve('held')
      else clips[0]!.reject(new Error('playback_failed'))
      await expect.poll(() => playbackMessage.value).toContain('Audio playback failed')
      retryPlayback()
      await expect.poll(played).toEqual(['sound 1', 'sound 1'])
      // The message goes only when the clip has played to its end, not as soon as the retry
      // begins.
      clips[1]!.resolve('ended')
      await expect.poll(() => [playbackMessage.value, state.value]).toEqual(['', 'running'])
    },
  )

  it('says nothing later of what was on screen when a switch was turned', async () => {
    const { socket, sourcePlaybackEnabled } = await setUpRunning()
    socket.translate(1)
    socket.translate(2, false)
    // Turning a switch stops the speech and marks both sentences as handled, even the second,
    // which becomes final only afterwards. The third is new, so it alone is played.
    sourcePlaybackEnabled.value = true
    socket.translate(2)
    socket.translate(3)
    await expect.poll(played).toEqual(['sound 3'])
  })
})
