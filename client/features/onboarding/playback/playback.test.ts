/*
 * Tests how a clip's playback is judged and how the read-aloud prompt gets ready, with fake timers
 * and an audio element that does only what a case tells it. The first part feeds a course of
 * events and pauses to the watcher and compares the outcome. The second part runs the prompt in a
 * scope, lets time pass or leaves its step, and checks that it ends silent. Both also look for
 * timers left behind.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { inScope } from '../testing/fakeOnboardingService'
import { findVoice, useReadAloudSample } from './useReadAloudSample'
import { watchTrialAudioPlayback } from './watchTrialAudioPlayback'

/** Begins to play when asked, and then does nothing by itself. */
class FakeAudio extends EventTarget {
  /**
   * Collects the elements made by the code under test, so a case can reach them. It is emptied
   * before each case.
   */
  static all: FakeAudio[] = []
  paused = true
  currentTime = 0
  constructor() {
    super()
    FakeAudio.all.push(this)
  }
  play = async (): Promise<void> => void (this.paused = false)
  pause = (): void => void (this.paused = true)
  removeAttribute(): void {}
  load(): void {}
  report(event: string): void {
    // Each event other than a pause leaves the element playing. Its currentTime stays at 0 unless
    // a case changes it.
    this.paused = event === 'pause'
    this.dispatchEvent(new Event(event))
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('Audio', FakeAudio)
  FakeAudio.all = []
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// Words are events and numbers are milliseconds between them. A pause of 700 ms is forgiven, one
// of 800 ms ends as "held". A clip may go 5500 ms before its end is reported, but 6000 ms without
// an end fails, and so does one that never begins.
it.each<[(string | number)[], string]>([
  [['playing', 'pause', 700, 'playing', 1000, 'ended'], 'ended'],
  [['playing', 'pause', 800], 'held'],
  [['playing', 5500, 'ended'], 'ended'],
  [['playing', 6000], 'playback_failed'],
  [[30_000], 'playback_failed'],
])('a clip that goes %j ends as %s, and leaves no timer', async (course, outcome) => {
  const element = new FakeAudio()
  const watched = watchTrialAudioPlayback(element as never, new AbortController().signal, () => true, '')
  // The handler is attached before time moves, so a failure during the course isn't an unhandled
  // rejection.
  const result = watched.catch((error: Error) => error.message)
  await vi.advanceTimersByTimeAsync(0)
  for (const step of course) {
    if (typeof step === 'number') await vi.advanceTimersByTimeAsync(step)
    else element.report(step)
  }
  expect([await result, vi.getTimerCount()]).toEqual([outcome, 0])
})

describe('the prompt to read aloud', () => {
  function setUp(language: string) {
    const active = ref(true)
    return {
      active,
      ...inScope(() => useReadAloudSample({ active: () => active.value, language: () => language })),
    }
  }

  // Whatever is missing, the prompt must become ready, or the trial would wait forever. Each row
  // gives the time by which that must have happened; without a prompt it takes none.
  it.each([
    ['a narration that stalls', 'en', 21_000],
    ['no narration and no voice', 'sv', 1000],
    ['no prompt', 'xx', 0],
  ])('gets ready with %s', async (_, language, withinMs) => {
    // With no voices on offer, speech synthesis can't stand in for a narration.
    vi.stubGlobal('speechSynthesis', Object.assign(new EventTarget(), { getVoices: () => [] }))
    const { ready, speaking } = setUp(language)
    await vi.advanceTimersByTimeAsync(withinMs)
    expect([ready.value, speaking.value, FakeAudio.all.every(({ paused }) => paused)]).toEqual([
      true,
      false,
      true,
    ])
  })

  it('falls silent when its step is left, and does not start the trial later', async () => {
    const { active, ready } = setUp('en')
    // The step is left right after the start, while the narration is still beginning. Ready must
    // stay false, since it is what starts the trial.
    active.value = false
    await vi.advanceTimersByTimeAsync(0)
    expect([FakeAudio.all[0]?.paused, ready.value, vi.getTimerCount()]).toEqual([true, false, 0])
  })

  // A Mandarin text may be read by the voice from Taiwan but not by the one from Hong Kong, which
  // speaks Cantonese. The same holds the other way round, where no voice is better than the wrong
  // language.
  it.each([
    ['zh-CN', ['zh-HK', 'zh-TW'], 'zh-TW'],
    ['zh-CN', ['zh-HK'], undefined],
    ['zh-HK', ['zh-CN'], undefined],
  ])('speaks %s, of %j, with %s', (tag, voices, chosen) => {
    expect(
      findVoice(
        voices.map((lang) => ({ lang })),
        tag,
      )?.lang,
    ).toBe(chosen)
  })
})
