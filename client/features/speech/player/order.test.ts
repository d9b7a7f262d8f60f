/*
 * Drives a player through long random runs and checks after each step that what was heard is in
 * order, unrepeated and without gaps. Each sentence carries a rising number, which a separate
 * listener notes as owed until it is heard, lost or cleared. The actions change player and
 * listener together, so the listener's expectation never rests on the player's own account. At the
 * end the player is drained, and nothing may be owed, held or still ticking.
 */
import { expect, it, vi } from 'vitest'
import { createPlayerFixture, type PlayerFixture } from './testing/playerFixture'

/**
 * With 40 seeds this makes 16,000 steps.
 */
const STEPS = 400

/**
 * The same seed gives the same run, so a failure can be repeated. The shift by zero keeps the
 * state from 0 to 2^32 - 1, so results run from 0 to below - 1. Seed 1 leads to 1,015,568,748,
 * about 0.236 of the range; of 119 actions that picks index 28, a short sentence.
 */
function createChance(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

/**
 * Sentences may be joined in one clip, so a text can hold several numbers: 's3 s4' gives [3, 4].
 */
const numbersIn = (text: string): number[] => [...text.matchAll(/\d+/g)].map(Number)

/** What a listener may expect, kept apart from how the player does it. */
function createListener({ speaker, player }: PlayerFixture) {
  /** Sentences that have to be heard, unless their synthesis fails. */
  const owed = new Set<number>()
  // The next number to hand out, the lowest that may still be heard, and how many heard clips have
  // been checked.
  let count = 0
  let lowestAllowed = 0
  let checked = 0
  return {
    owed,
    // Hands out a number and owes it in one go. A set keeps the order of insertion, so the last
    // entry is the new one.
    next: (): number => [...owed.add(count++)].at(-1)!,
    // With 7 numbers handed out and none kept, the limit becomes 7 and 0 to 6 are no longer owed.
    // The maximum keeps the limit from ever falling.
    dropAllBut(kept: number): void {
      lowestAllowed = Math.max(lowestAllowed, count - kept)
      for (const number of owed) if (number < lowestAllowed) owed.delete(number)
    },
    /** The newest clip may hold several sentences, or an older one when the last have failed. */
    forgiveAll: (): void => owed.clear(),
    // Looks only at clips heard since the last check. If 's3 s4' is heard, nothing below 3 may be
    // owed; afterwards the limit is 5, so another 4 would fail.
    check(): void {
      for (const { text, voice } of speaker.heard.slice(checked)) {
        // Compared with the voice chosen now, which works because a check follows each step. Audio
        // from the service brings its own voice.
        if (voice !== 'server') expect(voice, `the voice of ${text}`).toBe(player.ttsOptions.voice)
        for (const number of numbersIn(text)) {
          expect(number, 'order, and nothing twice or after a clearing').toBeGreaterThanOrEqual(lowestAllowed)
          expect(
            [...owed].filter((one) => one < number),
            `passed over for ${number}`,
          ).toEqual([])
          owed.delete(number)
          lowestAllowed = number + 1
        }
      }
      checked = speaker.heard.length
    },
  }
}

function createActions(
  fixture: PlayerFixture,
  listener: ReturnType<typeof createListener>,
  chance: (below: number) => number,
) {
  const { player, speaker, asked } = fixture
  let isPaused = false
  // The numbers are forgiven before the request is spoiled, as its text is needed to know them.
  // With no request open the text is empty and nothing is forgiven.
  const lose = (spoil: (index: number) => Promise<void>) => () => {
    const index = chance(asked.length)
    for (const number of numbersIn(asked[index]?.text ?? '')) listener.owed.delete(number)
    return spoil(index)
  }
  // Clearing also ends a pause, so the local flag follows. Otherwise later pushes would be left
  // out for no reason.
  const clearing = (clear: () => void) => () => {
    isPaused = false
    listener.dropAllBut(0)
    clear()
  }
  // A push is skipped during a pause before its number is drawn: the player drops such audio, and
  // the number would stay owed for ever. The late onEnded of a stopped clip must have no effect on
  // the one that plays.
  const weighted: [weight: number, act: () => unknown][] = [
    [20, () => fixture.say(`A sentence long enough, ${listener.next()}`)],
    [12, () => fixture.say(`s${listener.next()}`)],
    [3, () => isPaused || fixture.push(`Pushed by the service, ${listener.next()}`)],
    [30, () => fixture.answer(chance(asked.length))],
    [3, lose((index) => fixture.fail(index))],
    [2, lose((index) => fixture.answer(index, { audioDataBase64: ['', '%%%'][chance(2)] }))],
    [22, () => speaker.finish()],
    [2, () => speaker.finish('onFailed')],
    [2, () => speaker.stopped.pop()?.onEnded()],
    [4, () => player.resetPlaybackGate()],
    [8, () => fixture.run(chance(2500))],
    [2, () => player.setTtsOptions({ voice: ['ann-id', 'bob-id', 'slow-id'][chance(3)] })],
    [1, () => player.setTtsOptions({ playbackDelay: chance(3) })],
    [1, () => ((isPaused = true), player.pauseTtsFetchQueue())],
    [4, () => ((isPaused = false), player.resumeTtsFetchQueue())],
    [1, () => (listener.forgiveAll(), player.jumpToLatest())],
    [1, clearing(player.clearTtsQueue)],
    [1, clearing(() => [player.toggleTtsEnabled(), player.toggleTtsEnabled()])],
  ]
  // Each action is repeated as often as its weight, so an even draw respects the weights: an
  // answer comes up in 30 of 119 cases.
  return weighted.flatMap(([weight, act]) => Array.from({ length: weight }, () => act))
}

it.each(Array.from({ length: 40 }, (_, seed) => seed + 1))(
  'speaks in order, once, and to the end, whatever happens (seed %i)',
  async (seed) => {
    const fixture = await createPlayerFixture()
    const { player, speaker, asked } = fixture
    const chance = createChance(seed)
    const listener = createListener(fixture)
    const actions = createActions(fixture, listener, chance)
    for (let step = 0; step < STEPS; step += 1) {
      await actions[chance(actions.length)]!()
      await fixture.run()
      listener.check()
    }

    // Lifts whatever pause or delay the random steps left behind, so that nothing but answers and
    // clip ends can hold the rest back.
    player.resumeTtsFetchQueue()
    player.setTtsOptions({ playbackDelay: 0 })
    await fixture.say(`The last sentence of all, ${listener.next()}`)
    // No time passes here: an answer or the end of a clip is all that the player may wait for.
    while (asked.length > 0 || speaker.playing) {
      await fixture.answer()
      speaker.finish()
      await fixture.run()
      listener.check()
    }
    expect([...listener.owed], 'never heard').toEqual([])
    expect(player.isBroadcasting.value).toBe(false)
    // Each clip's address has to be revoked, including those of clips that were cleared, failed or
    // passed over.
    expect(fixture.addresses.size).toBe(0)
    await fixture.run(1000)
    // One more second lets short timers run out. A timer that repeats, such as a forgotten watch
    // on a clip, would still be counted.
    expect(vi.getTimerCount()).toBe(0)
  },
)
