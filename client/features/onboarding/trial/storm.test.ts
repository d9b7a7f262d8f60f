/** Random events against a trial. A failure names its seed and what happened. */
import { expect, it, vi } from 'vitest'
import { reactive, ref } from 'vue'
import type { TrialEvent } from '@shared/service/onboarding'
import { sleep } from '@shared/util/time'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { acceptAiDataConsent } from '../consent/consent'
import { fakeOnboardingService, inScope } from '../testing/fakeOnboardingService'
import { useOnboardingTrial } from './useOnboardingTrial'

const SEEDS = Array.from({ length: 40 }, (_, at) => at + 1)
const STEPS = 60
/**
 * Values listed twice come up twice as often: no wait at all and 1200 ms each have two chances in
 * nine.
 */
const WAITS_MS = [0, 0, 10, 60, 250, 1200, 1200, 3000, 9000]
/** Longer than a request to a silent service and the limits of a start and a pause together. */
const SETTLED_MS = 90_000
const CHUNK_MS = 100

const task = reactive({ taskStatus: 'idle' })
/** What happens to everything between the page and the service. */
const line = { state: 'fine' as 'fine' | 'cut' | 'frozen', answersHandshakes: true, resolveMs: 0 }
/** What an open connection carries while the line stands comes later. */
let held: (() => void)[] = []
/**
 * On a cut line the delivery is dropped for good; on a frozen one it waits for `mend`.
 */
function pass(arrive: () => void): void {
  if (line.state === 'fine') arrive()
  else if (line.state === 'frozen') held.push(arrive)
}
/**
 * The state changes first, so that an answer given during a late delivery goes straight through.
 * `splice(0)` empties the list before the first delivery, and the order of arrival is kept.
 */
function mend(): void {
  line.state = 'fine'
  for (const arrive of held.splice(0)) arrive()
}
type Listener = (samples: Int16Array) => void
const homeListener: Listener = () => {}

/** Opens its sources as slowly as a device does, and closes those that come after its clean-up. */
const audio = {
  listener: homeListener as Listener,
  getIsRecording: false,
  getAudioState: { microphoneEnabled: false, systemEnabled: false },
  openMs: 0,
  lifetime: new AbortController(),
  getAudioDataListener: (): Listener => audio.listener,
  setAudioDataListener: (listener: Listener) => void (audio.listener = listener),
  async switch(
    source: 'microphoneEnabled' | 'systemEnabled',
    isOn: boolean,
    signal: AbortSignal,
  ): Promise<void> {
    // Taken before the wait, because `cleanup` puts a new controller in its place. Read
    // afterwards, it would let a source open that belongs to the time before the clean-up.
    const { signal: lifetime } = audio.lifetime
    if (isOn) await sleep(audio.openMs)
    if (!signal.aborted && !lifetime.aborted) audio.getAudioState[source] = isOn
  },
  toggleMicrophone: (isOn: boolean, _id: unknown, { signal }: { signal: AbortSignal }): Promise<void> =>
    audio.switch('microphoneEnabled', isOn, signal),
  toggleSystem: (isOn: boolean, { signal }: { signal: AbortSignal }): Promise<void> =>
    audio.switch('systemEnabled', isOn, signal),
  // An abort during these 5 ms leaves the recording off, like a source that is switched off while
  // it opens.
  async startRecording(signal: AbortSignal) {
    await sleep(5)
    if (!signal.aborted) audio.getIsRecording = true
  },
  stopRecording: () => void (audio.getIsRecording = false),
  cleanup() {
    audio.lifetime.abort()
    audio.lifetime = new AbortController()
    audio.getAudioState = { microphoneEnabled: false, systemEnabled: false }
  },
}

vi.mock(import('@/audio'), async (original) => ({
  ...(await original()),
  useAudioStreamStore: (() => audio) as never,
}))
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => task) as never,
}))
vi.mock(import('@/realtime/speech'), async (original) => ({
  ...(await original()),
  refreshProductTtsCatalog: async () => null,
}))

/** The service's end of one connection. It speaks like the real one, as far as the line lets it. */
class ServiceSocket extends FakeSocket {
  static heardSamples = 0
  private phase: 'waiting' | 'running' | 'stopped' = 'waiting'

  constructor(url: string) {
    super(url)
    // The handshake takes 20 ms and depends on the line as it is then. Frozen or unanswered, it
    // stays open without a word, and mending the line later doesn't bring it back. A socket that
    // the trial has closed meanwhile is left alone.
    setTimeout(() => {
      if (line.state === 'cut') return this.closes(1006)
      if (line.state === 'frozen' || !line.answersHandshakes || this.readyState !== 0) return
      this.opens()
      this.say({ event: 'ready' })
    }, 20)
  }

  private say(event: TrialEvent): void {
    // The socket is looked at on arrival and not on sending, since a held event may come after the
    // connection has closed.
    pass(() => this.readyState === FakeSocket.OPEN && this.says(event))
  }

  /**
   * Does nothing unless the line is fine, so the event is delivered at once and arrives before the
   * close. The phase keeps a second stop from speaking again.
   */
  stop(code: string): void {
    if (this.readyState !== FakeSocket.OPEN || this.phase === 'stopped' || line.state !== 'fine') return
    this.phase = 'stopped'
    this.say({ event: 'stopped', data: { code } })
    this.closes(1000)
  }

  override send(data: string | ArrayBuffer): void {
    pass(() => this.hear(data))
  }

  /**
   * Text of whatever content counts as the request to pause, and is answered after 300 ms. Sound
   * has two bytes a sample, and the first frame makes the service report that it runs 100 ms
   * later.
   */
  private hear(data: string | ArrayBuffer): void {
    if (typeof data === 'string') return void setTimeout(() => this.stop('trial_paused'), 300)
    ServiceSocket.heardSamples += data.byteLength / 2
    if (this.phase !== 'waiting') return
    this.phase = 'running'
    setTimeout(() => this.say({ event: 'running', data: {} }), 100)
  }
}

/**
 * The same seed gives the same row of choices, so a failed storm can be repeated. `>>> 0` keeps
 * the state between 0 and 2^32 - 1, and the division brings it below 1, so the index stays within
 * the list: a state of 2^31 with four choices gives index 2.
 */
function createChance(seed: number) {
  let state = seed * 2_654_435_761
  return <T>(choices: readonly T[]): T => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return choices[Math.floor((state / 2 ** 32) * choices.length)]!
  }
}

async function setUp() {
  const service = await fakeOnboardingService()
  // The `fetch` that stands once the fake service is set up. The stub below puts the state of the
  // line in front of it.
  const answer = globalThis.fetch
  service.answers.resolve = async () => {
    await sleep(line.resolveMs)
    return { model: '1.1', wsEndpoint: '/ws/trial', ticket: 'ticket' }
  }
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    await sleep(10)
    // The request may have been given up during the 10 ms on the way.
    init.signal?.throwIfAborted()
    if (line.state === 'cut') throw new TypeError('Failed to fetch')
    if (line.state === 'fine') return answer(url, init)
    // On a frozen line only an abort ends the request. Mending the line doesn't answer it, so the
    // caller needs a time limit of its own.
    return new Promise((_, reject) =>
      init.signal?.addEventListener('abort', () => reject(new DOMException('Aborted', 'AbortError'))),
    )
  })
  vi.stubGlobal('WebSocket', ServiceSocket)
  acceptAiDataConsent()
  // The line and the task are shared by all seeds, so each storm has to put them back.
  held = []
  Object.assign(line, { state: 'fine', answersHandshakes: true, resolveMs: 0 })
  task.taskStatus = 'idle'
  const active = ref(true)
  const target = ref('zh')
  const trial = inScope(() =>
    useOnboardingTrial({
      active: () => active.value,
      source: () => 'en',
      target: () => target.value,
      knowledge: () => ({ keywords: [], context: '' }),
    }),
  )
  return { trial, active, target }
}

type World = Awaited<ReturnType<typeof setUp>>

function createEvents({ trial, active, target }: World, pick: ReturnType<typeof createChance>) {
  const latest = (): ServiceSocket | undefined => FakeSocket.all.at(-1) as ServiceSocket | undefined
  const events = {
    cut() {
      // What a frozen line still held is lost as well. An open connection ends with 1006, the code
      // for a close without a handshake.
      line.state = 'cut'
      held = []
      const { last } = FakeSocket
      if (last?.readyState === FakeSocket.OPEN) last.closes(1006)
    },
    freeze: () => (line.state = 'frozen'),
    mend,
    unanswered: () => (line.answersHandshakes = pick([true, false])),
    slowResolve: () => (line.resolveMs = pick([0, 400, 5000])),
    slowDevice: () => (audio.openMs = pick([0, 80, 2000])),
    stopped: () => latest()?.stop(pick(['trial_start_timeout', 'trial_busy', 'trial_paused'])),
    closed: () => latest()?.readyState === FakeSocket.OPEN && latest()?.closes(1000),
    sources: () =>
      trial.configureSources({ microphone: pick([true, true, false]), system: pick([true, false]) }),
    leave: () => (active.value = pick([true, false])),
    pair: () => (target.value = pick(['zh', 'ja'])),
    start: () => trial.start(),
    pause: () => trial.pause(),
    toggle: () => trial.toggle(),
  }
  /** Most mishaps shall fall into a trial that runs. */
  const goOn = (): void => {
    mend()
    line.answersHandshakes = active.value = true
    trial.start()
  }
  const mishaps = Object.entries(events)
  // There are as many entries of `goOn` as of all the others together, so about every second step
  // repairs the line and starts the trial.
  return [...mishaps, ...mishaps.map((): [string, () => unknown] => ['goOn', goOn])]
}

/** What the state says is so, and nothing stays open behind it. */
async function checkSettled({ trial, active }: World): Promise<void> {
  // The speaker hands over a chunk every 100 ms while the trial records, so one second is ample to
  // see whether sound gets through.
  const before = ServiceSocket.heardSamples
  await vi.advanceTimersByTimeAsync(1000)
  const isHeard = ServiceSocket.heardSamples > before
  expect(trial.state.value).not.toBe('starting')
  expect(isHeard, 'sound reaches the service').toBe(trial.state.value === 'running')
  // With sound arriving, the step must still be shown. Without it, the checks below demand that
  // both sources, the recording and the listener are back as they were.
  if (isHeard) return expect(active.value).toBe(true)
  expect({ ...audio.getAudioState, isRecording: audio.getIsRecording, listener: audio.listener }).toEqual({
    microphoneEnabled: false,
    systemEnabled: false,
    isRecording: false,
    listener: homeListener,
  })
}

// Takes 60 random steps with random waits. After every sixth it gives the trial time to settle and
// compares what it claims with what the service hears, which makes ten checks a storm, and one
// more after the step is left.
it.each(SEEDS)('tells the truth after storm %i', async (seed) => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const world = await setUp()
  const { trial } = world
  const pick = createChance(seed)
  const events = createEvents(world, pick)
  const story: string[] = []
  // Speaks for the person all the time: 1600 samples every 100 ms, to whichever listener is set at
  // that moment.
  const speaker = setInterval(() => {
    if (audio.getIsRecording) audio.listener(new Int16Array(CHUNK_MS * 16))
  }, CHUNK_MS)
  /** The person has started it, and has neither paused it nor gone elsewhere since. */
  let isWanted = false

  try {
    for (let step = 1; step <= STEPS; step += 1) {
      const [name, happen] = pick(events)
      story.push(`${name} (${trial.state.value})`)
      // Read before the event, because `toggle` changes the state, and only a toggle of a live
      // trial means a pause.
      const wasLive = ['starting', 'running'].includes(trial.state.value)
      happen()
      // A start that is turned away leaves the wish as it was.
      if (['start', 'toggle', 'goOn'].includes(name) && trial.state.value === 'starting') isWanted = true
      if (['pause', 'pair', 'leave', 'stopped'].includes(name) || (name === 'toggle' && wasLive))
        isWanted = false
      await vi.advanceTimersByTimeAsync(pick(WAITS_MS))
      if (step % 6 !== 0) continue
      await vi.advanceTimersByTimeAsync(SETTLED_MS)
      await checkSettled(world)
      // A trial that the person still wants may have failed, but then it has to say why.
      if (isWanted && trial.state.value !== 'running') expect(trial.message.value, 'told').not.toBe('')
    }
    world.active.value = false
    await vi.advanceTimersByTimeAsync(SETTLED_MS)
    await checkSettled(world)
    // The speaker's own interval has to go first, so that a timer that is still counted was left
    // behind by something else.
    clearInterval(speaker)
    expect(vi.getTimerCount()).toBe(0)
  } catch (error) {
    // The steps so far, each with the state it met, become the message, and the failed check stays
    // attached as the cause.
    throw new Error(`After: ${story.join(', ')}`, { cause: error })
  } finally {
    vi.useRealTimers()
  }
})
