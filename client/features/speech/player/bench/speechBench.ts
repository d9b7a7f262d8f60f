/** The pause between two clips that are both ready: a player's, and by turns that of bare audio elements. */
import { createPinia, setActivePinia } from 'pinia'
import { watch } from 'vue'
import { createClip, releaseClip } from '../clips'
import { createTtsSound } from '../createTtsSound'
import { toneClip } from '../testing/toneClip'

const TURNS = 10
/** So few that the player doesn't hurry. */
const CLIPS = 4
const CLIP = { audioDataBase64: toneClip(250), text: 'A sentence.', transType: 'zh-en', sentenceKeys: [] }
/** Sound has begun when the element's clock has moved this far. */
const AUDIBLE_S = 0.02

/** Notes for every element that is started how long after the last clip's end its clock began to run. */
function watchGaps(gaps: number[]): () => void {
  const { play } = HTMLMediaElement.prototype
  const watched = new WeakSet<HTMLMediaElement>()
  let endedAt: number | null = null

  function awaitSound(element: HTMLMediaElement, since: number): void {
    if (element.currentTime < AUDIBLE_S) setTimeout(awaitSound, 1, element, since)
    else gaps.push(performance.now() - since - element.currentTime * 1000)
  }

  HTMLMediaElement.prototype.play = function (this: HTMLMediaElement) {
    // While capturing, so that the end is noted before anybody acts on it.
    if (!watched.has(this)) this.addEventListener('ended', () => (endedAt = performance.now()), true)
    watched.add(this)
    if (endedAt !== null) awaitSound(this, endedAt)
    return play.call(this)
  }
  return () => void (HTMLMediaElement.prototype.play = play)
}

async function playBare(): Promise<void> {
  for (const clip of Array.from({ length: CLIPS }, () => createClip(CLIP))) {
    const element = new Audio(clip.audioUrl)
    await element.play()
    await new Promise((resolve) => element.addEventListener('ended', resolve))
    releaseClip(clip)
  }
}

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!

export async function runSpeechBench(): Promise<{ ours: number; rival: number }> {
  setActivePinia(createPinia())
  const player = createTtsSound(CLIP.transType)
  player.setTtsOptions({ enabled: true }, { persist: false })
  function playOurs(): Promise<unknown> {
    for (let count = 0; count < CLIPS; count += 1) player.handleTtsAudioData(CLIP.transType, CLIP)
    return new Promise((resolve) => watch(player.isBroadcasting, resolve, { once: true }))
  }

  const gaps = { ours: [] as number[], rival: [] as number[] }
  for (let turn = 0; turn < TURNS; turn += 1) {
    for (const who of ['ours', 'rival'] as const) {
      const stopWatching = watchGaps(gaps[who])
      await (who === 'ours' ? playOurs() : playBare())
      stopWatching()
    }
  }
  await player.dispose()
  return { ours: median(gaps.ours), rival: median(gaps.rival) }
}
