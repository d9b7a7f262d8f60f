// @vitest-environment-options { "url": "https://app.example.org" }
/** Random events against a viewer. A failure names its seed and what happened. */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { openStores } from '../testing/stores'
import { createFakeShare } from './testing/fakeShare'
import { useSpeechShareViewer } from './useSpeechShareViewer'

// No language is playable and the sound never finishes loading, so no player comes into being and
// the storm is about the connection and the transcript alone.
vi.mock('@/features/speech', () => ({
  refreshSpeechShareTtsCatalog: async () => {},
  isSpeechShareTargetPlayable: () => false,
  loadTtsSound: () => new Promise(() => {}),
}))
/**
 * Mock factories run before the module's own constants exist, hence `hoisted`. Each run replaces
 * `renew` with one that is tied to its own share.
 */
const signIn = vi.hoisted(() => ({ renew: (): boolean => true }))
// The rest of the module stays real. Recovery succeeds at once unless the session was rejected, in
// which case `renew` decides.
vi.mock(import('@/realtime/line/page/socketSession'), async (original) => ({
  ...(await original()),
  currentSessionWsUrl: (url) => url,
  recoverSessionFromWs: async (_url, isRejected) => !isRejected || signIn.renew(),
}))

const SEEDS = Array.from({ length: 40 }, (_, at) => at + 1)
const STEPS = 80
/**
 * With 80 steps this makes ten storms, each followed by a check in calm conditions.
 */
const STEPS_A_STORM = 8
/**
 * Zero stands here twice, so a quarter of the picks let events follow each other without any time
 * between them.
 */
const WAITS_MS = [0, 0, 30, 300, 1500, 4000, 11_000, 25_000]
/** A viewer whose line is there again needn't wait any longer. */
const BACK_WITHIN_MS = 15_000
/**
 * The service reports whole seconds, rounded down, while `share.elapsed()` has fractions, so the
 * two can't agree exactly.
 */
const CLOCK_TOLERANCE_SECONDS = 4

/**
 * The async variant lets promises settle between timers, which the viewer's requests need in order
 * to get anywhere.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['debug', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * The same seed gives the same sequence, which makes a failure repeatable. `Math.imul` keeps the
 * low 32 bits, where a plain product would lose precision, and `>>> 0` makes them unsigned. The
 * quotient is therefore below 1: a state of 2 ** 31 gives 0.5, which picks index 1 of three
 * choices.
 */
function createPick(seed: number) {
  let state = seed * 2_654_435_761
  return <T>(choices: readonly T[]): T => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return choices[Math.floor((state / 2 ** 32) * choices.length)]!
  }
}

function setHidden(isHidden: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden)
  document.dispatchEvent(new Event('visibilitychange'))
}

it.each(SEEDS)('keeps a viewer at the presentation through storm %i', async (seed) => {
  openStores()
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const pick = createPick(seed)
  // Randomness in the code under test draws from the same sequence, or a seed wouldn't repeat its
  // run.
  vi.spyOn(Math, 'random').mockImplementation(() => pick([0, 0.5, 0.999]))
  const share = createFakeShare()
  vi.stubGlobal('WebSocket', share.Socket)
  const scope = effectScope()
  const viewer = scope.run(useSpeechShareViewer)!
  let isSignedOut = false
  // Called when a session was rejected. One time in three the sign-in is lost for good, and
  // `checkSettled` then expects no connection.
  signIn.renew = () => {
    isSignedOut = pick([true, false, false])
    if (!isSignedOut) share.renewToken()
    return !isSignedOut
  }

  const enter = (): unknown => viewer.connect('ROOM')
  const comeOnline = (): boolean => window.dispatchEvent(new Event('online'))

  // Names are picked by their place among the keys, so adding, removing or reordering events
  // changes what every seed plays.
  const events: Record<string, () => void> = {
    cut: share.cut,
    freeze: share.freeze,
    mend: share.mend,
    // Unlike `mend` alone, this also fires the browser's `online` event; without it the viewer has
    // to find out by itself.
    mendAndTell() {
      share.mend()
      comeOnline()
    },
    changeNetwork() {
      share.changeNetwork()
      comeOnline()
    },
    failRequests: share.failRequests,
    swallowRequests: share.swallowRequests,
    swallowHandshakes: share.swallowHandshakes,
    expireTickets: share.expireTickets,
    drain: share.drain,
    refuseToken: share.refuseToken,
    hide: () => setHidden(true),
    show: () => setHidden(false),
    presenterLeaves: () => share.present(false),
    presenterReturns: () => share.present(true),
    leave: viewer.disconnect,
    enter,
    // No time passes between leaving and entering, so work left over from the first visit can meet
    // the second.
    enterAgain() {
      viewer.disconnect()
      enter()
    },
  }
  const story: string[] = []

  async function checkSettled(): Promise<void> {
    share.mend()
    await pass(BACK_WITHIN_MS)
    share.speak()
    // Read after the wait, because the sign-in may be lost while the viewer tries to come back.
    const isWatching = viewer.viewerEntered.value && !isSignedOut
    expect(share.openSockets()).toHaveLength(isWatching ? 1 : 0)
    expect([viewer.isReconnecting.value, viewer.invalidShare.value]).toEqual([false, false])
    if (!isWatching) return
    expect(viewer.connectionError.value).toBe('')
    expect(Math.abs(viewer.elapsedSeconds.value - share.elapsed())).toBeLessThan(CLOCK_TOLERANCE_SECONDS)
  }

  try {
    await viewer.loadPublicSession('ROOM')
    enter()
    for (let step = 1; step <= STEPS; step += 1) {
      const name = pick(Object.keys(events))
      story.push(name)
      events[name]!()
      await pass(pick(WAITS_MS))
      share.speak()
      await pass(pick(WAITS_MS))
      const read = viewer.sentenceList.value.map(({ sentenceId, source }) => [sentenceId, source?.text])
      // `heard` holds what was really delivered and is never emptied, so the viewer must show
      // exactly that, without gaps or duplicates, even after leaving and entering again. Both
      // sides are sorted, so order isn't tested.
      expect(read.toSorted()).toEqual([...share.heard].toSorted())
      if (step % STEPS_A_STORM !== 0) continue
      story.push('settle')
      await checkSettled()
      // The next storm should start with a viewer who is in, so one who left or was signed out
      // enters again with a good token.
      if (!isSignedOut && viewer.viewerEntered.value) continue
      share.renewToken()
      isSignedOut = false
      enter()
    }
    viewer.disconnect()
    await pass(0)
    // The share's own timers are subtracted; what remains would be timers that the viewer left
    // behind after disconnecting.
    expect([share.openSockets(), vi.getTimerCount() - share.pendingTimers()]).toEqual([[], 0])
  } catch (error) {
    throw new Error(`After: ${story.join(', ')}`, { cause: error })
  } finally {
    // Runs after a failure too, while the fake timers are still in place.
    scope.stop()
  }
})
